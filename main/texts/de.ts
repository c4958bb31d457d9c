/*
 * Maps the program's English sentences and labels to German, as one plain constant with no logic.
 * The English text itself is the key, so each entry pairs what a caller would name with what a
 * German user reads. Names in double braces, such as {{name}} or {{count}}, are places for values,
 * and they stand in the German spelled as in the key. The entries cover menus, dialogs, file
 * pickers, permission prompts, and messages about projects, recordings, captions, sign-in and
 * downloads. The import brings in a type alone, so it leaves nothing behind at run time.
 */
import type { Translation } from './en';

/**
 * A key has to match its English text character for character: most apostrophes are curly and the
 * dots are the single sign “…”, yet “You're signed in” has a straight apostrophe. Rewording the
 * English without the key here breaks the pair. The word order may change around a placeholder,
 * its name may not. “Untertitel erzeugt: {{count}}” puts the number after a colon, so it reads
 * right with 1 as well as with 12. “Projekt speichern unter …” is both a menu label and quoted in
 * the message about the project path, so change the two together. Users are addressed as “Sie”.
 */
export const de: Translation = {
  'Show Controls': 'Steuerung zeigen',
  'Quillary is still there': 'Quillary ist noch da',
  'Click here to bring the launch bar back.': 'Klicken Sie hier, um die Leiste zurückzuholen.',
  Open: 'Öffnen',
  Quit: 'Beenden',
  'Stop Recording': 'Aufnahme beenden',
  'Recording: {{name}}': 'Aufnahme: {{name}}',
  File: 'Datei',
  Edit: 'Bearbeiten',
  View: 'Ansicht',
  Window: 'Fenster',
  'Open Projects…': 'Projekte öffnen …',
  'Save Project…': 'Projekt speichern …',
  'Save Project As…': 'Projekt speichern unter …',
  Reload: 'Neu laden',
  'Force Reload': 'Neu laden erzwingen',
  Undo: 'Rückgängig',
  Redo: 'Wiederholen',
  Cut: 'Ausschneiden',
  Copy: 'Kopieren',
  Paste: 'Einfügen',
  'Select All': 'Alles auswählen',
  'Actual Size': 'Originalgröße',
  'Zoom In': 'Vergrößern',
  'Zoom Out': 'Verkleinern',
  'Toggle Full Screen': 'Vollbild',
  Minimize: 'Minimieren',
  Close: 'Schließen',
  Cancel: 'Abbrechen',
  OK: 'OK',
  'Unsaved Changes': 'Ungespeicherte Änderungen',
  'Unfinished Export': 'Unfertiger Export',
  'An export isn’t finished yet.': 'Ein Export ist noch nicht fertig.',
  'If you go on, its video is lost.': 'Wenn Sie fortfahren, geht sein Video verloren.',
  'Discard Export': 'Export verwerfen',
  'You have unsaved changes.': 'Es gibt ungespeicherte Änderungen.',
  'Do you want to save your project before closing?':
    'Möchten Sie Ihr Projekt vor dem Schließen speichern?',
  'Do you want to save your project before reloading?':
    'Möchten Sie Ihr Projekt vor dem Neuladen speichern?',
  'Save & Close': 'Speichern und schließen',
  'Discard & Close': 'Verwerfen und schließen',
  'Save & Reload': 'Speichern und neu laden',
  'Discard & Reload': 'Verwerfen und neu laden',
  'This window has stopped working.': 'Dieses Fenster funktioniert nicht mehr.',
  'Reload it to go on from what was last saved.':
    'Laden Sie es neu, um beim zuletzt Gespeicherten weiterzumachen.',
  'The recording is saved up to this moment. Reload the window to open it.':
    'Die Aufnahme ist bis zu diesem Moment gespeichert. Laden Sie das Fenster neu, um sie zu öffnen.',
  'Quillary has to close.': 'Quillary muss beendet werden.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    'Der Browser hinter seinen Fenstern beendet sich immer wieder. Gespeichertes und Aufgenommenes ist noch da.',
  'Quillary had to open its windows again.': 'Quillary musste seine Fenster neu öffnen.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    'Der Browser dahinter hat sich unerwartet beendet. Was bis dahin gespeichert oder aufgenommen war, ist noch da.',
  '“{{name}}” already exists. Do you want to replace it?':
    '„{{name}}“ gibt es schon. Möchten Sie die Datei ersetzen?',
  Replace: 'Ersetzen',
  'Media from the Web': 'Dateien aus dem Web',
  'This project shows or plays files from the web.':
    'Dieses Projekt zeigt oder spielt Dateien aus dem Web.',
  'If you load them, {{hosts}} will know that you have opened it.':
    'Wenn Sie sie laden, erfährt {{hosts}}, dass Sie es geöffnet haben.',
  'Load Them': 'Laden',
  'Leave Them Out': 'Weglassen',
  'Open Quillary Project': 'Quillary-Projekt öffnen',
  'Save Quillary Project': 'Quillary-Projekt speichern',
  'Quillary Project': 'Quillary-Projekt',
  'Quillary Projects': 'Quillary-Projekte',
  'All Files': 'Alle Dateien',
  'Choose recordings folder': 'Aufnahmeordner wählen',
  'Save Exported Video': 'Exportiertes Video speichern',
  'Save Exported GIF': 'Exportiertes GIF speichern',
  'MP4 Video': 'MP4-Video',
  'GIF Image': 'GIF-Bild',
  'Video Files': 'Videodateien',
  'Audio Files': 'Audiodateien',
  Executables: 'Programme',
  'Select Video File': 'Videodatei wählen',
  'Select Audio File': 'Audiodatei wählen',
  'Import Media or Quillary Project': 'Medien oder Quillary-Projekt importieren',
  'Media or Quillary Projects': 'Medien oder Quillary-Projekte',
  'Select Whisper Executable': 'Whisper-Programm wählen',
  'Select Whisper Model': 'Whisper-Modell wählen',
  'Save article': 'Artikel speichern',
  'Web page': 'Webseite',
  'Rich text': 'Formatierter Text',
  'PDF document': 'PDF-Dokument',
  'Something else is about to be opened. Do you want to save your project first?':
    'Gleich wird etwas anderes geöffnet. Möchten Sie Ihr Projekt vorher speichern?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    'Gleich wird Ihre neue Aufnahme geöffnet. Möchten Sie Ihr Projekt vorher speichern?',
  'Save & Open': 'Speichern und öffnen',
  'Discard & Open': 'Verwerfen und öffnen',
  'Save & Open Recording': 'Speichern und Aufnahme öffnen',
  'Discard & Open Recording': 'Verwerfen und Aufnahme öffnen',
  'Recording Saved': 'Aufnahme gespeichert',
  'Your new recording is saved, but not opened.':
    'Ihre neue Aufnahme ist gespeichert, aber nicht geöffnet.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    'Zum Öffnen wählen Sie „Videodatei öffnen“ im Menü der Leiste oder „Video bearbeiten“ auf der Startseite.',
  'Show in Folder': 'Im Ordner zeigen',
  'Update Ready': 'Update bereit',
  'Update Available': 'Update verfügbar',
  'Update Failed': 'Update fehlgeschlagen',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}} wurde heruntergeladen.',
  'Quillary {{version}} is available.': 'Quillary {{version}} ist verfügbar.',
  'Install and restart now, or remind me later.':
    'Jetzt installieren und neu starten oder später erinnern.',
  'Install & Restart': 'Installieren und neu starten',
  Later: 'Später',
  '“{{name}}” is part of this edit. Choose another name.':
    '„{{name}}“ gehört zu dieser Bearbeitung. Wählen Sie einen anderen Namen.',
  Captions: 'Untertitel',
  'Keep Both': 'Beide behalten',
  Screen: 'Bildschirm',
  'Screen {{number}}': 'Bildschirm {{number}}',
  'Screen {{number}} (Primary)': 'Bildschirm {{number}} (Hauptbildschirm)',
  'Screen Recording Permission Required': 'Bildschirmaufnahme muss erlaubt werden',
  'Quillary needs screen recording permission to capture your screen.':
    'Quillary braucht die Erlaubnis, Ihren Bildschirm aufzunehmen.',
  'Screen Recording': 'Bildschirmaufnahme',
  'Microphone Permission Required': 'Das Mikrofon muss erlaubt werden',
  'Quillary needs microphone permission to record audio.':
    'Quillary braucht das Mikrofon, um Ton aufzunehmen.',
  Microphone: 'Mikrofon',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    'Öffnen Sie Systemeinstellungen > Datenschutz & Sicherheit > {{pane}}, schalten Sie Quillary ein und nehmen Sie noch einmal auf.',
  'Open System Settings': 'Systemeinstellungen öffnen',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    'Die Bildschirmaufnahme ist nicht erlaubt. Erlauben Sie sie in den Systemeinstellungen und starten Sie das Programm neu.',
  'Microphone permission not granted. Please allow access in System Settings.':
    'Das Mikrofon ist nicht erlaubt. Erlauben Sie es in den Systemeinstellungen.',
  'Failed to save project file': 'Die Projektdatei konnte nicht gespeichert werden',
  'Failed to load project file': 'Die Projektdatei konnte nicht geladen werden',
  'Failed to load current project file': 'Die aktuelle Projektdatei konnte nicht geladen werden',
  'Failed to open project file': 'Die Projektdatei konnte nicht geöffnet werden',
  'Failed to open projects folder.': 'Der Projektordner konnte nicht geöffnet werden.',
  'Failed to open recordings folder.': 'Der Aufnahmeordner konnte nicht geöffnet werden.',
  'Failed to set recordings folder': 'Der Aufnahmeordner konnte nicht geändert werden',
  'Project name is required': 'Das Projekt braucht einen Namen',
  'A copy of this project already uses this name':
    'Eine Kopie dieses Projekts hat diesen Namen schon',
  'A different project already uses this name': 'Ein anderes Projekt hat diesen Namen schon',
  'Unable to verify project identity for the chosen name':
    'Es lässt sich nicht feststellen, welches Projekt diesen Namen schon hat',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    'Das Projekt kann dort nicht mehr gespeichert werden. Wählen Sie mit „Projekt speichern unter …“ eine Datei.',
  'Failed to read project file: {{reason}}':
    'Die Projektdatei konnte nicht gelesen werden: {{reason}}',
  'The version before it is kept in “{{name}}”.': 'Die vorige Fassung liegt in „{{name}}“.',
  'other version': 'andere Fassung',
  'Invalid project file format': 'Die Datei ist kein gültiges Projekt',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    'Dieses Projekt wurde mit einer neueren Version von Quillary gespeichert. Aktualisieren Sie Quillary, um es zu öffnen.',
  'Project file is missing a video path': 'In der Projektdatei fehlt der Pfad des Videos',
  'Project file is missing a valid video path':
    'In der Projektdatei fehlt ein gültiger Pfad des Videos',
  'Project video file not found: {{path}}': 'Das Video des Projekts wurde nicht gefunden: {{path}}',
  'The disk is full. Free some space and try again.':
    'Der Datenträger ist voll. Schaffen Sie Platz und versuchen Sie es noch einmal.',
  'Its folder can’t be written to. Choose another one.':
    'In diesen Ordner kann nicht geschrieben werden. Wählen Sie einen anderen.',
  'Its folder is out of reach. Is its disk connected?':
    'Der Ordner ist nicht erreichbar. Ist sein Datenträger angeschlossen?',
  'The name is too long.': 'Der Name ist zu lang.',
  'Failed to save exported video': 'Das exportierte Video konnte nicht gespeichert werden',
  'Failed to write exported video': 'Das exportierte Video konnte nicht geschrieben werden',
  'Failed to store video': 'Das Video konnte nicht gespeichert werden',
  'Failed to open file picker': 'Die Dateiauswahl konnte nicht geöffnet werden',
  'Failed to open audio file picker': 'Die Auswahl der Audiodatei konnte nicht geöffnet werden',
  'This video is damaged or incomplete. Open a complete copy of it.':
    'Dieses Video ist beschädigt oder unvollständig. Öffnen Sie eine vollständige Kopie davon.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    'Diese Datei ist nicht zu finden. Endet ihr Name mit einem Leerzeichen oder enthält er unlesbare Zeichen, benennen Sie sie um.',
  'This file is no video, or a damaged one.': 'Diese Datei ist kein Video oder ein beschädigtes.',
  'The speech model can’t be read. Delete it and download it again.':
    'Das Sprachmodell ist nicht lesbar. Löschen Sie es und laden Sie es noch einmal.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    'Die Spracherkennung ist unerwartet beendet worden. Schließen Sie andere Programme und versuchen Sie es noch einmal.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    'In der Aufnahme ist kein Ton, der sich mitschreiben ließe. Untertitel brauchen eine Tonspur.',
  'Whisper model download timed out.':
    'Das Sprachmodell kam nicht an: Der Server antwortet nicht mehr.',
  'There is no internet connection. Check it, then try again.':
    'Es gibt keine Internetverbindung. Prüfen Sie sie und versuchen Sie es noch einmal.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    'Der Server mit dem Sprachmodell ist nicht erreichbar. Versuchen Sie es später oder in einem anderen Netz noch einmal.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    'Die Verbindung zum Sprachmodell ist nicht sicher. Prüfen Sie das Datum dieses Computers, oder versuchen Sie es in einem anderen Netz.',
  'The connection broke off before the speech model was complete.':
    'Die Verbindung ist abgebrochen, bevor das Sprachmodell ganz geladen war.',
  'Generated {{count}} caption cues.': 'Untertitel erzeugt: {{count}}',
  'Preparing your recording': 'Ihre Aufnahme wird vorbereitet',
  'Uploading your video': 'Ihr Video wird hochgeladen',
  'Processing on Quillary': 'Quillary verarbeitet das Video',
  Ready: 'Fertig',
  'Sign-in timed out': 'Die Anmeldung hat zu lange gedauert',
  'Sign-in was refused': 'Die Anmeldung wurde abgelehnt',
  'The browser could not be opened': 'Der Browser konnte nicht geöffnet werden',
  'Signing you in…': 'Sie werden angemeldet …',
  'One moment.': 'Einen Moment.',
  "You're signed in": 'Sie sind angemeldet',
  'Return to Quillary. You can close this tab.':
    'Gehen Sie zurück zu Quillary. Diesen Tab können Sie schließen.',
  'Sign-in failed': 'Die Anmeldung ist fehlgeschlagen',
  'This sign-in is over': 'Diese Anmeldung ist schon beendet',
  'Return to Quillary and try again.':
    'Gehen Sie zurück zu Quillary und versuchen Sie es noch einmal.',
  'Processing is taking longer than expected.': 'Die Verarbeitung dauert länger als erwartet.',
  'Quillary’s answer can’t be read. Try again later.':
    'Die Antwort von Quillary ist nicht lesbar. Versuchen Sie es später erneut.',
  'Quillary takes too long to answer. Try again later.':
    'Quillary antwortet nicht rechtzeitig. Versuchen Sie es später erneut.',
  'Script not found.': 'Das Skript wurde nicht gefunden.',
  'The article could not be generated.': 'Der Artikel konnte nicht erzeugt werden.',
  'The article could not be translated.': 'Der Artikel konnte nicht übersetzt werden.',
  'Export failed.': 'Der Export ist fehlgeschlagen.',
  'Cannot load voices.': 'Die Stimmen konnten nicht geladen werden.',
  'Audio download failed.': 'Der Ton konnte nicht heruntergeladen werden.',
  'Export download failed.': 'Die Datei konnte nicht heruntergeladen werden.',
  'The exported file is too large.': 'Die exportierte Datei ist zu groß.',
  'The voiceover file is too large.': 'Die Datei des Voiceovers ist zu groß.',
  'Upload could not be prepared.': 'Das Hochladen konnte nicht vorbereitet werden.',
  'Playlist not created.': 'Die Playlist wurde nicht angelegt.',
  'Request failed ({{status}})': 'Die Anfrage ist fehlgeschlagen ({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'Das Video konnte nicht für Quillary vorbereitet werden: {{reason}}',
  'Untitled video': 'Video ohne Titel',
  'This recording is not on Quillary yet.': 'Diese Aufnahme ist noch nicht bei Quillary.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    'Untertitel erzeugt: {{count}} (aus dem Mikrofonton)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    'Untertitel erzeugt: {{count}} (aus dem Systemton)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    'Untertitel erzeugt: {{count}} (aus der Webcam-Aufnahme)',
  'What was downloaded is not a speech model.': 'Das Heruntergeladene ist kein Sprachmodell.',
  'Whisper model download failed with status {{status}}.':
    'Das Sprachmodell konnte nicht geladen werden (Status {{status}}).',
  'Cannot record Quillary windows. Please select another app window.':
    'Fenster von Quillary lassen sich nicht aufnehmen. Bitte wählen Sie das eines anderen Programms.',
  'Selected window is no longer available. Please choose the window again.':
    'Das gewählte Fenster gibt es nicht mehr. Bitte wählen Sie es neu.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'Das Aufnahmeprogramm für ScreenCaptureKit ist nicht rechtzeitig gestartet',
  'Native capture helper exited before recording started':
    'Das Aufnahmeprogramm hat sich beendet, bevor die Aufnahme begann',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    '{{program}} fehlt in dieser Version der App ({{path}}). Installieren Sie die App neu oder aktualisieren Sie sie.',
};
