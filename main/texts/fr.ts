/*
 * Supplies the French wording for the app's menus, dialogs, file pickers, permission requests,
 * sign-in pages and error messages. It is one flat table with no logic of its own: the English
 * sentence is the key and the French sentence is the value, so English text doubles as the
 * identifier. The shape comes from the Translation type in ./en, imported as a type only, which
 * leaves no import behind at run time. Names in double braces, such as {{name}} or {{reason}},
 * mark the places for values that are known only when a text is shown.
 */
import type { Translation } from './en';

/**
 * Keys must match the English character for character, including curly quotes and the single “…”
 * character; "You're signed in" is the one key with a straight apostrophe. Placeholder names stay
 * untranslated but may move: with 3 for {{count}}, the caption text reads “Sous-titres créés : 3”,
 * a form that also suits 1 without a separate singular. Values may repeat, as Undo and Cancel are
 * both “Annuler”, so a French text can't be traced back to one key. The message about an untrusted
 * project path quotes the label of 'Save Project As…', so change both together.
 */
export const fr: Translation = {
  'Show Controls': 'Afficher les commandes',
  'Quillary is still there': 'Quillary est toujours là',
  'Click here to bring the launch bar back.': 'Cliquez ici pour retrouver la barre.',
  Open: 'Ouvrir',
  Quit: 'Quitter',
  'Stop Recording': 'Arrêter l’enregistrement',
  'Recording: {{name}}': 'Enregistrement : {{name}}',
  File: 'Fichier',
  Edit: 'Édition',
  View: 'Affichage',
  Window: 'Fenêtre',
  'Open Projects…': 'Ouvrir les projets…',
  'Save Project…': 'Enregistrer le projet…',
  'Save Project As…': 'Enregistrer le projet sous…',
  Reload: 'Recharger',
  'Force Reload': 'Forcer le rechargement',
  Undo: 'Annuler',
  Redo: 'Rétablir',
  Cut: 'Couper',
  Copy: 'Copier',
  Paste: 'Coller',
  'Select All': 'Tout sélectionner',
  'Actual Size': 'Taille réelle',
  'Zoom In': 'Zoom avant',
  'Zoom Out': 'Zoom arrière',
  'Toggle Full Screen': 'Plein écran',
  Minimize: 'Réduire',
  Close: 'Fermer',
  Cancel: 'Annuler',
  OK: 'OK',
  'Unsaved Changes': 'Modifications non enregistrées',
  'Unfinished Export': 'Export inachevé',
  'An export isn’t finished yet.': 'Un export n’est pas encore terminé.',
  'If you go on, its video is lost.': 'Si vous continuez, sa vidéo sera perdue.',
  'Discard Export': 'Abandonner l’export',
  'You have unsaved changes.': 'Certaines modifications ne sont pas enregistrées.',
  'Do you want to save your project before closing?':
    'Voulez-vous enregistrer le projet avant de fermer ?',
  'Do you want to save your project before reloading?':
    'Voulez-vous enregistrer le projet avant de recharger ?',
  'Save & Close': 'Enregistrer et fermer',
  'Discard & Close': 'Abandonner et fermer',
  'Save & Reload': 'Enregistrer et recharger',
  'Discard & Reload': 'Abandonner et recharger',
  'This window has stopped working.': 'Cette fenêtre a cessé de fonctionner.',
  'Reload it to go on from what was last saved.':
    'Rechargez-la pour reprendre au dernier enregistrement.',
  'The recording is saved up to this moment. Reload the window to open it.':
    'L’enregistrement est sauvegardé jusqu’à ce moment. Rechargez la fenêtre pour l’ouvrir.',
  'Quillary has to close.': 'Quillary doit se fermer.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    'Le navigateur qui affiche ses fenêtres s’arrête sans cesse. Ce qui a été enregistré est toujours là.',
  'Quillary had to open its windows again.': 'Quillary a dû rouvrir ses fenêtres.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    'Le navigateur qui les affiche s’est arrêté de façon inattendue. Ce qui a été enregistré jusque-là est toujours là.',
  '“{{name}}” already exists. Do you want to replace it?':
    '« {{name}} » existe déjà. Voulez-vous le remplacer ?',
  Replace: 'Remplacer',
  'Media from the Web': 'Fichiers du Web',
  'This project shows or plays files from the web.':
    'Ce projet affiche ou lit des fichiers du Web.',
  'If you load them, {{hosts}} will know that you have opened it.':
    'Si vous les chargez, {{hosts}} saura que vous l’avez ouvert.',
  'Load Them': 'Les charger',
  'Leave Them Out': 'Ne pas les charger',
  'Open Quillary Project': 'Ouvrir un projet Quillary',
  'Save Quillary Project': 'Enregistrer le projet Quillary',
  'Quillary Project': 'Projet Quillary',
  'Quillary Projects': 'Projets Quillary',
  'All Files': 'Tous les fichiers',
  'Choose recordings folder': 'Choisir le dossier des enregistrements',
  'Save Exported Video': 'Enregistrer la vidéo exportée',
  'Save Exported GIF': 'Enregistrer le GIF exporté',
  'MP4 Video': 'Vidéo MP4',
  'GIF Image': 'Image GIF',
  'Video Files': 'Fichiers vidéo',
  'Audio Files': 'Fichiers audio',
  Executables: 'Programmes',
  'Select Video File': 'Choisir un fichier vidéo',
  'Select Audio File': 'Choisir un fichier audio',
  'Import Media or Quillary Project': 'Importer un média ou un projet Quillary',
  'Media or Quillary Projects': 'Médias ou projets Quillary',
  'Select Whisper Executable': 'Choisir le programme Whisper',
  'Select Whisper Model': 'Choisir le modèle Whisper',
  'Save article': 'Enregistrer l’article',
  'Web page': 'Page web',
  'Rich text': 'Texte enrichi',
  'PDF document': 'Document PDF',
  'Something else is about to be opened. Do you want to save your project first?':
    'Autre chose va être ouvert. Voulez-vous d’abord enregistrer le projet ?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    'Votre nouvel enregistrement va s’ouvrir. Voulez-vous d’abord enregistrer le projet ?',
  'Save & Open': 'Enregistrer et ouvrir',
  'Discard & Open': 'Abandonner et ouvrir',
  'Save & Open Recording': 'Enregistrer et ouvrir l’enregistrement',
  'Discard & Open Recording': 'Abandonner et ouvrir l’enregistrement',
  'Recording Saved': 'Enregistrement sauvegardé',
  'Your new recording is saved, but not opened.':
    'Votre nouvel enregistrement est sauvegardé, mais pas ouvert.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    'Pour l’ouvrir, choisissez « Ouvrir une vidéo » dans le menu de la barre, ou « Monter une vidéo » sur la page d’accueil.',
  'Show in Folder': 'Afficher dans le dossier',
  'Update Ready': 'Mise à jour prête',
  'Update Available': 'Mise à jour disponible',
  'Update Failed': 'Échec de la mise à jour',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}} a été téléchargé.',
  'Quillary {{version}} is available.': 'Quillary {{version}} est disponible.',
  'Install and restart now, or remind me later.':
    'Installez et redémarrez maintenant, ou plus tard.',
  'Install & Restart': 'Installer et redémarrer',
  Later: 'Plus tard',
  '“{{name}}” is part of this edit. Choose another name.':
    '« {{name}} » fait partie de ce montage. Choisissez un autre nom.',
  Captions: 'Sous-titres',
  'Keep Both': 'Conserver les deux',
  Screen: 'Écran',
  'Screen {{number}}': 'Écran {{number}}',
  'Screen {{number}} (Primary)': 'Écran {{number}} (principal)',
  'Screen Recording Permission Required': 'Autorisation d’enregistrer l’écran requise',
  'Quillary needs screen recording permission to capture your screen.':
    'Quillary a besoin de l’autorisation d’enregistrer votre écran.',
  'Screen Recording': 'Enregistrement de l’écran',
  'Microphone Permission Required': 'Autorisation d’utiliser le micro requise',
  'Quillary needs microphone permission to record audio.':
    'Quillary a besoin de l’accès au micro pour enregistrer le son.',
  Microphone: 'Micro',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    'Ouvrez Réglages Système > Confidentialité et sécurité > {{pane}}, activez Quillary, puis réessayez.',
  'Open System Settings': 'Ouvrir les Réglages Système',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    'L’enregistrement de l’écran n’est pas autorisé. Autorisez-le dans les Réglages Système, puis relancez l’application.',
  'Microphone permission not granted. Please allow access in System Settings.':
    'L’accès au micro n’est pas autorisé. Autorisez-le dans les Réglages Système.',
  'Failed to save project file': 'Impossible d’enregistrer le fichier du projet',
  'Failed to load project file': 'Impossible de charger le fichier du projet',
  'Failed to load current project file': 'Impossible de charger le fichier du projet en cours',
  'Failed to open project file': 'Impossible d’ouvrir le fichier du projet',
  'Failed to open projects folder.': 'Impossible d’ouvrir le dossier des projets.',
  'Failed to open recordings folder.': 'Impossible d’ouvrir le dossier des enregistrements.',
  'Failed to set recordings folder': 'Impossible de changer de dossier d’enregistrements',
  'Project name is required': 'Le projet a besoin d’un nom',
  'A copy of this project already uses this name': 'Une copie de ce projet porte déjà ce nom',
  'A different project already uses this name': 'Un autre projet porte déjà ce nom',
  'Unable to verify project identity for the chosen name':
    'Impossible de savoir quel projet porte déjà ce nom',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    'Le projet ne peut plus être enregistré à cet endroit. Choisissez un fichier avec « Enregistrer le projet sous… ».',
  'Failed to read project file: {{reason}}': 'Impossible de lire le fichier du projet : {{reason}}',
  'The version before it is kept in “{{name}}”.':
    'La version précédente est conservée dans « {{name}} ».',
  'other version': 'autre version',
  'Invalid project file format': 'Ce fichier n’est pas un projet valide',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    'Ce projet a été enregistré avec une version plus récente de Quillary. Mettez Quillary à jour pour l’ouvrir.',
  'Project file is missing a video path': 'Le fichier du projet n’indique aucune vidéo',
  'Project file is missing a valid video path':
    'Le fichier du projet n’indique aucune vidéo valide',
  'Project video file not found: {{path}}': 'La vidéo du projet est introuvable : {{path}}',
  'The disk is full. Free some space and try again.':
    'Le disque est plein. Libérez de l’espace et réessayez.',
  'Its folder can’t be written to. Choose another one.':
    'Impossible d’écrire dans ce dossier. Choisissez-en un autre.',
  'Its folder is out of reach. Is its disk connected?':
    'Le dossier est inaccessible. Son disque est-il connecté ?',
  'The name is too long.': 'Le nom est trop long.',
  'Failed to save exported video': 'Impossible d’enregistrer la vidéo exportée',
  'Failed to write exported video': 'Impossible d’écrire la vidéo exportée',
  'Failed to store video': 'Impossible d’enregistrer la vidéo',
  'Failed to open file picker': 'Impossible d’ouvrir le sélecteur de fichiers',
  'Failed to open audio file picker': 'Impossible d’ouvrir le sélecteur de fichiers audio',
  'This video is damaged or incomplete. Open a complete copy of it.':
    'Cette vidéo est endommagée ou incomplète. Ouvrez-en une copie complète.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    'Ce fichier est introuvable. Si son nom se termine par une espace ou contient des caractères illisibles, renommez-le.',
  'This file is no video, or a damaged one.':
    'Ce fichier n’est pas une vidéo, ou il est endommagé.',
  'The speech model can’t be read. Delete it and download it again.':
    'Le modèle vocal est illisible. Supprimez-le et téléchargez-le à nouveau.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    'La reconnaissance vocale s’est arrêtée de façon inattendue. Fermez d’autres programmes, puis réessayez.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    'L’enregistrement ne contient aucun son à transcrire. Les sous-titres ont besoin d’une piste audio.',
  'Whisper model download timed out.': 'Le téléchargement du modèle vocal a pris trop de temps.',
  'There is no internet connection. Check it, then try again.':
    'Il n’y a pas de connexion internet. Vérifiez-la, puis réessayez.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    'Le serveur du modèle vocal est injoignable. Réessayez plus tard ou depuis un autre réseau.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    'La connexion au modèle vocal n’est pas sûre. Vérifiez la date de cet ordinateur ou essayez un autre réseau.',
  'The connection broke off before the speech model was complete.':
    'La connexion a été coupée avant la fin du téléchargement du modèle vocal.',
  'Generated {{count}} caption cues.': 'Sous-titres créés : {{count}}',
  'Preparing your recording': 'Préparation de votre enregistrement',
  'Uploading your video': 'Envoi de votre vidéo',
  'Processing on Quillary': 'Traitement par Quillary',
  Ready: 'Prêt',
  'Sign-in timed out': 'La connexion a pris trop de temps',
  'Sign-in was refused': 'La connexion a été refusée',
  'The browser could not be opened': 'Le navigateur n’a pas pu être ouvert',
  'Signing you in…': 'Connexion en cours…',
  'One moment.': 'Un instant.',
  "You're signed in": 'Vous êtes connecté',
  'Return to Quillary. You can close this tab.':
    'Revenez à Quillary. Vous pouvez fermer cet onglet.',
  'Sign-in failed': 'La connexion a échoué',
  'This sign-in is over': 'Cette connexion n’est plus en cours',
  'Return to Quillary and try again.': 'Revenez à Quillary et réessayez.',
  'Processing is taking longer than expected.': 'Le traitement prend plus de temps que prévu.',
  'Quillary’s answer can’t be read. Try again later.':
    'La réponse de Quillary est illisible. Réessayez plus tard.',
  'Quillary takes too long to answer. Try again later.':
    'Quillary met trop de temps à répondre. Réessayez plus tard.',
  'Script not found.': 'Le script est introuvable.',
  'The article could not be generated.': 'Impossible de créer l’article.',
  'The article could not be translated.': 'Impossible de traduire l’article.',
  'Export failed.': 'L’export a échoué.',
  'Cannot load voices.': 'Impossible de charger les voix.',
  'Audio download failed.': 'Impossible de télécharger le son.',
  'Export download failed.': 'Impossible de télécharger le fichier.',
  'The exported file is too large.': 'Le fichier exporté est trop volumineux.',
  'The voiceover file is too large.': 'Le fichier de la voix off est trop volumineux.',
  'Upload could not be prepared.': 'L’envoi n’a pas pu être préparé.',
  'Playlist not created.': 'La playlist n’a pas été créée.',
  'Request failed ({{status}})': 'La demande a échoué ({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'Impossible de préparer la vidéo pour Quillary : {{reason}}',
  'Untitled video': 'Vidéo sans titre',
  'This recording is not on Quillary yet.': 'Cet enregistrement n’est pas encore sur Quillary.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    'Sous-titres créés : {{count}} (à partir du micro)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    'Sous-titres créés : {{count}} (à partir du son du système)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    'Sous-titres créés : {{count}} (à partir de l’enregistrement de la webcam)',
  'What was downloaded is not a speech model.': 'Le fichier téléchargé n’est pas un modèle vocal.',
  'Whisper model download failed with status {{status}}.':
    'Le téléchargement du modèle vocal a échoué (état {{status}}).',
  'Cannot record Quillary windows. Please select another app window.':
    'Les fenêtres de Quillary ne peuvent pas être enregistrées. Choisissez celle d’une autre application.',
  'Selected window is no longer available. Please choose the window again.':
    'La fenêtre choisie n’existe plus. Choisissez-la à nouveau.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'Le programme d’enregistrement de ScreenCaptureKit n’a pas démarré à temps',
  'Native capture helper exited before recording started':
    'Le programme d’enregistrement s’est arrêté avant le début de l’enregistrement',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    '{{program}} manque dans cette version de l’application ({{path}}). Réinstallez ou mettez à jour l’application.',
};
