/*
 * Holds the Dutch wording for menus, dialogs, file pickers, permission prompts, updates, failures,
 * captions and sign-in. Each English sentence serves as the key to its Dutch counterpart, and
 * related situations have separate full sentences instead of being assembled from fragments, which
 * leaves word order free. Values that are known only at run time, such as a file name, a version
 * or a status, appear as {{…}} within the strings. The table has no logic or state of its own, and
 * it depends on the English module for its type alone, not for any text at run time.
 */
import type { Translation } from './en';

/**
 * The Translation annotation lets the compiler check this table against the shared type, but it
 * does not look inside the strings, so a misspelt {{name}} would go unnoticed there. Users are
 * addressed formally with u and uw; keep to that in new entries. Caption results put the number
 * after a colon, which avoids choosing between singular and plural: a count of 1 gives
 * “Ondertitels gemaakt: 1”, and 12 changes only the number. The buttons for discarding project
 * changes say “Niet opslaan en …”, naming the consequence for the project, while an export is
 * discarded with “weggooien”. “Project opslaan als…” is quoted in the project path message and
 * must match the menu label.
 */
export const nl: Translation = {
  'Show Controls': 'Bediening tonen',
  'Quillary is still there': 'Quillary is er nog',
  'Click here to bring the launch bar back.': 'Klik hier om de balk terug te halen.',
  Open: 'Openen',
  Quit: 'Afsluiten',
  'Stop Recording': 'Opname stoppen',
  'Recording: {{name}}': 'Opname: {{name}}',
  File: 'Bestand',
  Edit: 'Bewerken',
  View: 'Beeld',
  Window: 'Venster',
  'Open Projects…': 'Projecten openen…',
  'Save Project…': 'Project opslaan…',
  'Save Project As…': 'Project opslaan als…',
  Reload: 'Opnieuw laden',
  'Force Reload': 'Geforceerd opnieuw laden',
  Undo: 'Ongedaan maken',
  Redo: 'Opnieuw',
  Cut: 'Knippen',
  Copy: 'Kopiëren',
  Paste: 'Plakken',
  'Select All': 'Alles selecteren',
  'Actual Size': 'Werkelijke grootte',
  'Zoom In': 'Inzoomen',
  'Zoom Out': 'Uitzoomen',
  'Toggle Full Screen': 'Volledig scherm',
  Minimize: 'Minimaliseren',
  Close: 'Sluiten',
  Cancel: 'Annuleren',
  OK: 'OK',
  'Unsaved Changes': 'Niet-opgeslagen wijzigingen',
  'Unfinished Export': 'Onvoltooide export',
  'An export isn’t finished yet.': 'Een export is nog niet klaar.',
  'If you go on, its video is lost.': 'Als u doorgaat, gaat de video verloren.',
  'Discard Export': 'Export weggooien',
  'You have unsaved changes.': 'Er zijn niet-opgeslagen wijzigingen.',
  'Do you want to save your project before closing?': 'Wilt u uw project opslaan voordat u sluit?',
  'Do you want to save your project before reloading?':
    'Wilt u uw project opslaan voordat u opnieuw laadt?',
  'Save & Close': 'Opslaan en sluiten',
  'Discard & Close': 'Niet opslaan en sluiten',
  'Save & Reload': 'Opslaan en opnieuw laden',
  'Discard & Reload': 'Niet opslaan en opnieuw laden',
  'This window has stopped working.': 'Dit venster werkt niet meer.',
  'Reload it to go on from what was last saved.':
    'Laad het opnieuw om verder te gaan vanaf wat het laatst is opgeslagen.',
  'The recording is saved up to this moment. Reload the window to open it.':
    'De opname is tot dit moment opgeslagen. Laad het venster opnieuw om haar te openen.',
  'Quillary has to close.': 'Quillary moet sluiten.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    'De browser achter de vensters stopt telkens. Wat is opgeslagen of opgenomen, is er nog.',
  'Quillary had to open its windows again.': 'Quillary moest de vensters opnieuw openen.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    'De browser erachter is onverwacht gestopt. Wat tot dan toe was opgeslagen of opgenomen, is er nog.',
  '“{{name}}” already exists. Do you want to replace it?':
    '“{{name}}” bestaat al. Wilt u het vervangen?',
  Replace: 'Vervangen',
  'Media from the Web': 'Bestanden van het web',
  'This project shows or plays files from the web.':
    'Dit project toont of speelt bestanden van het web.',
  'If you load them, {{hosts}} will know that you have opened it.':
    'Als u ze laadt, weet {{hosts}} dat u het hebt geopend.',
  'Load Them': 'Laden',
  'Leave Them Out': 'Weglaten',
  'Open Quillary Project': 'Quillary-project openen',
  'Save Quillary Project': 'Quillary-project opslaan',
  'Quillary Project': 'Quillary-project',
  'Quillary Projects': 'Quillary-projecten',
  'All Files': 'Alle bestanden',
  'Choose recordings folder': 'Opnamemap kiezen',
  'Save Exported Video': 'Geëxporteerde video opslaan',
  'Save Exported GIF': 'Geëxporteerde GIF opslaan',
  'MP4 Video': 'MP4-video',
  'GIF Image': 'GIF-afbeelding',
  'Video Files': 'Videobestanden',
  'Audio Files': 'Audiobestanden',
  Executables: 'Programma’s',
  'Select Video File': 'Videobestand kiezen',
  'Select Audio File': 'Audiobestand kiezen',
  'Import Media or Quillary Project': 'Media of Quillary-project importeren',
  'Media or Quillary Projects': 'Media of Quillary-projecten',
  'Select Whisper Executable': 'Whisper-programma kiezen',
  'Select Whisper Model': 'Whisper-model kiezen',
  'Save article': 'Artikel opslaan',
  'Web page': 'Webpagina',
  'Rich text': 'Opgemaakte tekst',
  'PDF document': 'PDF-document',
  'Something else is about to be opened. Do you want to save your project first?':
    'Er wordt zo iets anders geopend. Wilt u eerst uw project opslaan?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    'Uw nieuwe opname wordt zo geopend. Wilt u eerst uw project opslaan?',
  'Save & Open': 'Opslaan en openen',
  'Discard & Open': 'Niet opslaan en openen',
  'Save & Open Recording': 'Opslaan en opname openen',
  'Discard & Open Recording': 'Niet opslaan en opname openen',
  'Recording Saved': 'Opname opgeslagen',
  'Your new recording is saved, but not opened.':
    'Uw nieuwe opname is opgeslagen, maar niet geopend.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    'Om hem te openen kiest u “Videobestand openen” in het menu van de balk of “Video bewerken” op de startpagina.',
  'Show in Folder': 'In map tonen',
  'Update Ready': 'Update gereed',
  'Update Available': 'Update beschikbaar',
  'Update Failed': 'Update mislukt',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}} is gedownload.',
  'Quillary {{version}} is available.': 'Quillary {{version}} is beschikbaar.',
  'Install and restart now, or remind me later.': 'Installeer en herstart nu, of later.',
  'Install & Restart': 'Installeren en herstarten',
  Later: 'Later',
  '“{{name}}” is part of this edit. Choose another name.':
    '“{{name}}” hoort bij deze bewerking. Kies een andere naam.',
  Captions: 'Ondertitels',
  'Keep Both': 'Beide behouden',
  Screen: 'Scherm',
  'Screen {{number}}': 'Scherm {{number}}',
  'Screen {{number}} (Primary)': 'Scherm {{number}} (hoofdscherm)',
  'Screen Recording Permission Required': 'Toestemming voor schermopname nodig',
  'Quillary needs screen recording permission to capture your screen.':
    'Quillary heeft toestemming nodig om uw scherm op te nemen.',
  'Screen Recording': 'Schermopname',
  'Microphone Permission Required': 'Toestemming voor de microfoon nodig',
  'Quillary needs microphone permission to record audio.':
    'Quillary heeft de microfoon nodig om geluid op te nemen.',
  Microphone: 'Microfoon',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    'Open Systeeminstellingen > Privacy en beveiliging > {{pane}}, zet Quillary aan en probeer het opnieuw.',
  'Open System Settings': 'Systeeminstellingen openen',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    'Schermopname is niet toegestaan. Sta het toe in Systeeminstellingen en start het programma opnieuw.',
  'Microphone permission not granted. Please allow access in System Settings.':
    'De microfoon is niet toegestaan. Sta hem toe in Systeeminstellingen.',
  'Failed to save project file': 'Het projectbestand kon niet worden opgeslagen',
  'Failed to load project file': 'Het projectbestand kon niet worden geladen',
  'Failed to load current project file': 'Het huidige projectbestand kon niet worden geladen',
  'Failed to open project file': 'Het projectbestand kon niet worden geopend',
  'Failed to open projects folder.': 'De projectmap kon niet worden geopend.',
  'Failed to open recordings folder.': 'De opnamemap kon niet worden geopend.',
  'Failed to set recordings folder': 'De opnamemap kon niet worden gewijzigd',
  'Project name is required': 'Het project heeft een naam nodig',
  'A copy of this project already uses this name': 'Een kopie van dit project heeft deze naam al',
  'A different project already uses this name': 'Een ander project heeft deze naam al',
  'Unable to verify project identity for the chosen name':
    'Er kan niet worden nagegaan welk project deze naam al heeft',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    'Het project kan daar niet meer worden opgeslagen. Kies een bestand met “Project opslaan als…”.',
  'Failed to read project file: {{reason}}':
    'Het projectbestand kon niet worden gelezen: {{reason}}',
  'The version before it is kept in “{{name}}”.': 'De vorige versie staat in “{{name}}”.',
  'other version': 'andere versie',
  'Invalid project file format': 'Het bestand is geen geldig project',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    'Dit project is opgeslagen met een nieuwere versie van Quillary. Werk Quillary bij om het te openen.',
  'Project file is missing a video path': 'In het projectbestand ontbreekt het pad van de video',
  'Project file is missing a valid video path':
    'In het projectbestand ontbreekt een geldig pad van de video',
  'Project video file not found: {{path}}': 'De video van het project is niet gevonden: {{path}}',
  'The disk is full. Free some space and try again.':
    'De schijf is vol. Maak ruimte vrij en probeer het opnieuw.',
  'Its folder can’t be written to. Choose another one.':
    'In deze map kan niet worden geschreven. Kies een andere.',
  'Its folder is out of reach. Is its disk connected?':
    'De map is niet bereikbaar. Is de schijf aangesloten?',
  'The name is too long.': 'De naam is te lang.',
  'Failed to save exported video': 'De geëxporteerde video kon niet worden opgeslagen',
  'Failed to write exported video': 'De geëxporteerde video kon niet worden geschreven',
  'Failed to store video': 'De video kon niet worden opgeslagen',
  'Failed to open file picker': 'De bestandskiezer kon niet worden geopend',
  'Failed to open audio file picker': 'De kiezer voor audiobestanden kon niet worden geopend',
  'This video is damaged or incomplete. Open a complete copy of it.':
    'Deze video is beschadigd of onvolledig. Open een volledige kopie ervan.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    'Dit bestand is niet te vinden. Eindigt de naam op een spatie of bevat die onleesbare tekens, hernoem het dan.',
  'This file is no video, or a damaged one.': 'Dit bestand is geen video, of het is beschadigd.',
  'The speech model can’t be read. Delete it and download it again.':
    'Het spraakmodel kan niet worden gelezen. Verwijder het en download het opnieuw.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    'De spraakherkenning is onverwacht gestopt. Sluit andere programma’s en probeer het opnieuw.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    'De opname bevat geen geluid om uit te schrijven. Ondertitels hebben een geluidsspoor nodig.',
  'Whisper model download timed out.': 'Het downloaden van het spraakmodel duurde te lang.',
  'There is no internet connection. Check it, then try again.':
    'Er is geen internetverbinding. Controleer die en probeer het opnieuw.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    'De server met het spraakmodel is niet bereikbaar. Probeer het later of via een ander netwerk opnieuw.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    'De verbinding met het spraakmodel is niet veilig. Controleer de datum van deze computer of probeer een ander netwerk.',
  'The connection broke off before the speech model was complete.':
    'De verbinding werd verbroken voordat het spraakmodel compleet was.',
  'Generated {{count}} caption cues.': 'Ondertitels gemaakt: {{count}}',
  'Preparing your recording': 'Uw opname wordt voorbereid',
  'Uploading your video': 'Uw video wordt geüpload',
  'Processing on Quillary': 'Quillary verwerkt de video',
  Ready: 'Klaar',
  'Sign-in timed out': 'Het inloggen duurde te lang',
  'Sign-in was refused': 'Het inloggen is geweigerd',
  'The browser could not be opened': 'De browser kon niet worden geopend',
  'Signing you in…': 'U wordt ingelogd…',
  'One moment.': 'Een ogenblik.',
  "You're signed in": 'U bent ingelogd',
  'Return to Quillary. You can close this tab.':
    'Ga terug naar Quillary. U kunt dit tabblad sluiten.',
  'Sign-in failed': 'Inloggen mislukt',
  'This sign-in is over': 'Deze inlogpoging is al beëindigd',
  'Return to Quillary and try again.': 'Ga terug naar Quillary en probeer het opnieuw.',
  'Processing is taking longer than expected.': 'De verwerking duurt langer dan verwacht.',
  'Quillary’s answer can’t be read. Try again later.':
    'Het antwoord van Quillary is onleesbaar. Probeer het later opnieuw.',
  'Quillary takes too long to answer. Try again later.':
    'Het duurt te lang voordat Quillary antwoordt. Probeer het later opnieuw.',
  'Script not found.': 'Het script is niet gevonden.',
  'The article could not be generated.': 'Het artikel kon niet worden gemaakt.',
  'The article could not be translated.': 'Het artikel kon niet worden vertaald.',
  'Export failed.': 'Exporteren is mislukt.',
  'Cannot load voices.': 'De stemmen konden niet worden geladen.',
  'Audio download failed.': 'Het geluid kon niet worden gedownload.',
  'Export download failed.': 'Het bestand kon niet worden gedownload.',
  'The exported file is too large.': 'Het geëxporteerde bestand is te groot.',
  'The voiceover file is too large.': 'Het bestand van de voice-over is te groot.',
  'Upload could not be prepared.': 'Het uploaden kon niet worden voorbereid.',
  'Playlist not created.': 'De afspeellijst is niet gemaakt.',
  'Request failed ({{status}})': 'Het verzoek is mislukt ({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'De video kon niet voor Quillary worden voorbereid: {{reason}}',
  'Untitled video': 'Naamloze video',
  'This recording is not on Quillary yet.': 'Deze opname staat nog niet op Quillary.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    'Ondertitels gemaakt: {{count}} (uit het microfoongeluid)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    'Ondertitels gemaakt: {{count}} (uit het systeemgeluid)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    'Ondertitels gemaakt: {{count}} (uit de webcamopname)',
  'What was downloaded is not a speech model.': 'Wat is gedownload, is geen spraakmodel.',
  'Whisper model download failed with status {{status}}.':
    'Het spraakmodel kon niet worden gedownload (status {{status}}).',
  'Cannot record Quillary windows. Please select another app window.':
    'Vensters van Quillary kunnen niet worden opgenomen. Kies dat van een ander programma.',
  'Selected window is no longer available. Please choose the window again.':
    'Het gekozen venster is er niet meer. Kies het opnieuw.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'Het opnameprogramma voor ScreenCaptureKit is niet op tijd gestart',
  'Native capture helper exited before recording started':
    'Het opnameprogramma is gestopt voordat de opname begon',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    '{{program}} ontbreekt in deze versie van de app ({{path}}). Installeer de app opnieuw of werk hem bij.',
};
