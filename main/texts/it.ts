/*
 * Supplies the Italian wording for the app's menus, dialogs, file pickers, permission requests,
 * sign-in pages and error messages. The table is plain data: a text is found by its full English
 * sentence, and the order of the entries has no effect on that. The Translation type from ./en
 * sets the shape the compiler checks it against, and the type-only import vanishes when the code
 * is compiled. Double braces mark places for values such as a file name, a version or a status, so
 * a sentence can be worded freely around them.
 */
import type { Translation } from './en';

/**
 * Rewording an English key means changing it here too, since the sentence itself is the
 * identifier. Placeholders keep their English names wherever Italian grammar puts them:
 * {{program}} opens the English text about the app build but follows “manca” here. With 404 for
 * {{status}}, the request error reads “Richiesta non riuscita (404)”. A value need not follow its
 * key word for word; the one about finding no audio to transcribe keeps just the first two points.
 * The message about an untrusted project path repeats the label of 'Save Project As…', so both
 * must change together for users to find that menu item.
 */
export const it: Translation = {
  'Show Controls': 'Mostra i comandi',
  'Quillary is still there': 'Quillary è ancora aperto',
  'Click here to bring the launch bar back.': 'Fai clic qui per riavere la barra.',
  Open: 'Apri',
  Quit: 'Esci',
  'Stop Recording': 'Interrompi la registrazione',
  'Recording: {{name}}': 'Registrazione: {{name}}',
  File: 'File',
  Edit: 'Modifica',
  View: 'Vista',
  Window: 'Finestra',
  'Open Projects…': 'Apri progetti…',
  'Save Project…': 'Salva il progetto…',
  'Save Project As…': 'Salva il progetto con nome…',
  Reload: 'Ricarica',
  'Force Reload': 'Forza ricaricamento',
  Undo: 'Annulla',
  Redo: 'Ripeti',
  Cut: 'Taglia',
  Copy: 'Copia',
  Paste: 'Incolla',
  'Select All': 'Seleziona tutto',
  'Actual Size': 'Dimensioni reali',
  'Zoom In': 'Ingrandisci',
  'Zoom Out': 'Riduci',
  'Toggle Full Screen': 'Schermo intero',
  Minimize: 'Riduci a icona',
  Close: 'Chiudi',
  Cancel: 'Annulla',
  OK: 'OK',
  'Unsaved Changes': 'Modifiche non salvate',
  'Unfinished Export': 'Esportazione non completata',
  'An export isn’t finished yet.': 'Un’esportazione non è ancora completata.',
  'If you go on, its video is lost.': 'Se continui, il suo video andrà perso.',
  'Discard Export': 'Scarta esportazione',
  'You have unsaved changes.': 'Ci sono modifiche non salvate.',
  'Do you want to save your project before closing?': 'Vuoi salvare il progetto prima di chiudere?',
  'Do you want to save your project before reloading?':
    'Vuoi salvare il progetto prima di ricaricare?',
  'Save & Close': 'Salva e chiudi',
  'Discard & Close': 'Scarta e chiudi',
  'Save & Reload': 'Salva e ricarica',
  'Discard & Reload': 'Scarta e ricarica',
  'This window has stopped working.': 'Questa finestra ha smesso di funzionare.',
  'Reload it to go on from what was last saved.':
    'Ricaricala per riprendere dall’ultimo salvataggio.',
  'The recording is saved up to this moment. Reload the window to open it.':
    'La registrazione è salvata fino a questo momento. Ricarica la finestra per aprirla.',
  'Quillary has to close.': 'Quillary deve chiudersi.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    'Il browser dietro le sue finestre continua a chiudersi. Ciò che è stato salvato o registrato c’è ancora.',
  'Quillary had to open its windows again.': 'Quillary ha dovuto riaprire le sue finestre.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    'Il browser che le mostra si è chiuso inaspettatamente. Ciò che era stato salvato o registrato fino a quel momento c’è ancora.',
  '“{{name}}” already exists. Do you want to replace it?':
    '«{{name}}» esiste già. Vuoi sostituirlo?',
  Replace: 'Sostituisci',
  'Media from the Web': 'File dal web',
  'This project shows or plays files from the web.':
    'Questo progetto mostra o riproduce file dal web.',
  'If you load them, {{hosts}} will know that you have opened it.':
    'Se li carichi, {{hosts}} saprà che l’hai aperto.',
  'Load Them': 'Caricali',
  'Leave Them Out': 'Lasciali fuori',
  'Open Quillary Project': 'Apri un progetto Quillary',
  'Save Quillary Project': 'Salva il progetto Quillary',
  'Quillary Project': 'Progetto Quillary',
  'Quillary Projects': 'Progetti Quillary',
  'All Files': 'Tutti i file',
  'Choose recordings folder': 'Scegli la cartella delle registrazioni',
  'Save Exported Video': 'Salva il video esportato',
  'Save Exported GIF': 'Salva la GIF esportata',
  'MP4 Video': 'Video MP4',
  'GIF Image': 'Immagine GIF',
  'Video Files': 'File video',
  'Audio Files': 'File audio',
  Executables: 'Programmi',
  'Select Video File': 'Scegli un file video',
  'Select Audio File': 'Scegli un file audio',
  'Import Media or Quillary Project': 'Importa un file multimediale o un progetto Quillary',
  'Media or Quillary Projects': 'File multimediali o progetti Quillary',
  'Select Whisper Executable': 'Scegli il programma Whisper',
  'Select Whisper Model': 'Scegli il modello Whisper',
  'Save article': 'Salva l’articolo',
  'Web page': 'Pagina web',
  'Rich text': 'Testo formattato',
  'PDF document': 'Documento PDF',
  'Something else is about to be opened. Do you want to save your project first?':
    'Sta per aprirsi qualcos’altro. Vuoi prima salvare il progetto?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    'Sta per aprirsi la nuova registrazione. Vuoi prima salvare il progetto?',
  'Save & Open': 'Salva e apri',
  'Discard & Open': 'Scarta e apri',
  'Save & Open Recording': 'Salva e apri la registrazione',
  'Discard & Open Recording': 'Scarta e apri la registrazione',
  'Recording Saved': 'Registrazione salvata',
  'Your new recording is saved, but not opened.':
    'La nuova registrazione è salvata, ma non aperta.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    'Per aprirla, scegli «Apri un video» nel menu della barra o «Modifica un video» nella home.',
  'Show in Folder': 'Mostra nella cartella',
  'Update Ready': 'Aggiornamento pronto',
  'Update Available': 'Aggiornamento disponibile',
  'Update Failed': 'Aggiornamento non riuscito',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}} è stato scaricato.',
  'Quillary {{version}} is available.': 'Quillary {{version}} è disponibile.',
  'Install and restart now, or remind me later.': 'Installa e riavvia ora, oppure più tardi.',
  'Install & Restart': 'Installa e riavvia',
  Later: 'Più tardi',
  '“{{name}}” is part of this edit. Choose another name.':
    '«{{name}}» fa parte di questo montaggio. Scegli un altro nome.',
  Captions: 'Sottotitoli',
  'Keep Both': 'Conserva entrambi',
  Screen: 'Schermo',
  'Screen {{number}}': 'Schermo {{number}}',
  'Screen {{number}} (Primary)': 'Schermo {{number}} (principale)',
  'Screen Recording Permission Required': 'Serve il permesso di registrare lo schermo',
  'Quillary needs screen recording permission to capture your screen.':
    'Quillary ha bisogno del permesso di registrare lo schermo.',
  'Screen Recording': 'Registrazione schermo',
  'Microphone Permission Required': 'Serve il permesso di usare il microfono',
  'Quillary needs microphone permission to record audio.':
    'Quillary ha bisogno del microfono per registrare l’audio.',
  Microphone: 'Microfono',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    'Apri Impostazioni di Sistema > Privacy e sicurezza > {{pane}}, attiva Quillary e riprova.',
  'Open System Settings': 'Apri Impostazioni di Sistema',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    'Manca il permesso di registrare lo schermo. Concedilo nelle Impostazioni di Sistema e riavvia il programma.',
  'Microphone permission not granted. Please allow access in System Settings.':
    'Manca il permesso di usare il microfono. Concedilo nelle Impostazioni di Sistema.',
  'Failed to save project file': 'Impossibile salvare il file del progetto',
  'Failed to load project file': 'Impossibile caricare il file del progetto',
  'Failed to load current project file': 'Impossibile caricare il file del progetto attuale',
  'Failed to open project file': 'Impossibile aprire il file del progetto',
  'Failed to open projects folder.': 'Impossibile aprire la cartella dei progetti.',
  'Failed to open recordings folder.': 'Impossibile aprire la cartella delle registrazioni.',
  'Failed to set recordings folder': 'Impossibile cambiare la cartella delle registrazioni',
  'Project name is required': 'Il progetto ha bisogno di un nome',
  'A copy of this project already uses this name':
    'Una copia di questo progetto usa già questo nome',
  'A different project already uses this name': 'Un altro progetto usa già questo nome',
  'Unable to verify project identity for the chosen name':
    'Impossibile stabilire quale progetto usa già questo nome',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    'Il progetto non può più essere salvato in quel punto. Scegli un file con «Salva il progetto con nome…».',
  'Failed to read project file: {{reason}}': 'Impossibile leggere il file del progetto: {{reason}}',
  'The version before it is kept in “{{name}}”.': 'La versione precedente si trova in «{{name}}».',
  'other version': 'altra versione',
  'Invalid project file format': 'Il file non è un progetto valido',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    'Questo progetto è stato salvato con una versione più recente di Quillary. Aggiorna Quillary per aprirlo.',
  'Project file is missing a video path': 'Nel file del progetto manca il percorso del video',
  'Project file is missing a valid video path':
    'Nel file del progetto manca un percorso valido del video',
  'Project video file not found: {{path}}': 'Il video del progetto non è stato trovato: {{path}}',
  'The disk is full. Free some space and try again.': 'Il disco è pieno. Libera spazio e riprova.',
  'Its folder can’t be written to. Choose another one.':
    'Non è possibile scrivere in quella cartella. Scegline un’altra.',
  'Its folder is out of reach. Is its disk connected?':
    'La cartella non è raggiungibile. Il suo disco è collegato?',
  'The name is too long.': 'Il nome è troppo lungo.',
  'Failed to save exported video': 'Impossibile salvare il video esportato',
  'Failed to write exported video': 'Impossibile scrivere il video esportato',
  'Failed to store video': 'Impossibile salvare il video',
  'Failed to open file picker': 'Impossibile aprire la selezione dei file',
  'Failed to open audio file picker': 'Impossibile aprire la selezione dei file audio',
  'This video is damaged or incomplete. Open a complete copy of it.':
    'Questo video è danneggiato o incompleto. Aprine una copia completa.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    'Impossibile trovare questo file. Se il suo nome termina con uno spazio o contiene caratteri illeggibili, rinominalo.',
  'This file is no video, or a damaged one.': 'Questo file non è un video oppure è danneggiato.',
  'The speech model can’t be read. Delete it and download it again.':
    'Il modello vocale non è leggibile. Eliminalo e scaricalo di nuovo.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    'Il riconoscimento vocale si è chiuso in modo imprevisto. Chiudi altri programmi e riprova.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    'La registrazione non ha audio da trascrivere. I sottotitoli hanno bisogno di una traccia audio.',
  'Whisper model download timed out.': 'Il download del modello vocale ha richiesto troppo tempo.',
  'There is no internet connection. Check it, then try again.':
    'Non c’è connessione a internet. Controllala e riprova.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    'Il server del modello vocale non è raggiungibile. Riprova più tardi o da un’altra rete.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    'La connessione al modello vocale non è sicura. Controlla la data di questo computer o prova un’altra rete.',
  'The connection broke off before the speech model was complete.':
    'La connessione si è interrotta prima che il modello vocale fosse completo.',
  'Generated {{count}} caption cues.': 'Sottotitoli creati: {{count}}',
  'Preparing your recording': 'Preparazione della tua registrazione',
  'Uploading your video': 'Caricamento del tuo video',
  'Processing on Quillary': 'Elaborazione su Quillary',
  Ready: 'Pronto',
  'Sign-in timed out': 'L’accesso ha richiesto troppo tempo',
  'Sign-in was refused': 'L’accesso è stato rifiutato',
  'The browser could not be opened': 'Impossibile aprire il browser',
  'Signing you in…': 'Accesso in corso…',
  'One moment.': 'Un momento.',
  "You're signed in": 'Accesso eseguito',
  'Return to Quillary. You can close this tab.': 'Torna a Quillary. Puoi chiudere questa scheda.',
  'Sign-in failed': 'Accesso non riuscito',
  'This sign-in is over': 'Questo accesso non è più in corso',
  'Return to Quillary and try again.': 'Torna a Quillary e riprova.',
  'Processing is taking longer than expected.': 'L’elaborazione richiede più tempo del previsto.',
  'Quillary’s answer can’t be read. Try again later.':
    'La risposta di Quillary è illeggibile. Riprova più tardi.',
  'Quillary takes too long to answer. Try again later.':
    'Quillary impiega troppo tempo a rispondere. Riprova più tardi.',
  'Script not found.': 'Il copione non è stato trovato.',
  'The article could not be generated.': 'Impossibile creare l’articolo.',
  'The article could not be translated.': 'Impossibile tradurre l’articolo.',
  'Export failed.': 'L’esportazione non è riuscita.',
  'Cannot load voices.': 'Impossibile caricare le voci.',
  'Audio download failed.': 'Impossibile scaricare l’audio.',
  'Export download failed.': 'Impossibile scaricare il file.',
  'The exported file is too large.': 'Il file esportato è troppo grande.',
  'The voiceover file is too large.': 'Il file della voce narrante è troppo grande.',
  'Upload could not be prepared.': 'Impossibile preparare il caricamento.',
  'Playlist not created.': 'La playlist non è stata creata.',
  'Request failed ({{status}})': 'Richiesta non riuscita ({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'Impossibile preparare il video per Quillary: {{reason}}',
  'Untitled video': 'Video senza titolo',
  'This recording is not on Quillary yet.': 'Questa registrazione non è ancora su Quillary.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    'Sottotitoli creati: {{count}} (dal microfono)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    'Sottotitoli creati: {{count}} (dall’audio di sistema)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    'Sottotitoli creati: {{count}} (dalla registrazione della webcam)',
  'What was downloaded is not a speech model.':
    'Quello che è stato scaricato non è un modello vocale.',
  'Whisper model download failed with status {{status}}.':
    'Il download del modello vocale non è riuscito (stato {{status}}).',
  'Cannot record Quillary windows. Please select another app window.':
    'Le finestre di Quillary non si possono registrare. Scegli quella di un altro programma.',
  'Selected window is no longer available. Please choose the window again.':
    'La finestra scelta non c’è più. Sceglila di nuovo.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'Il programma di registrazione di ScreenCaptureKit non si è avviato in tempo',
  'Native capture helper exited before recording started':
    'Il programma di registrazione si è chiuso prima di iniziare a registrare',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    'In questa versione dell’app manca {{program}} ({{path}}). Reinstalla o aggiorna l’app.',
};
