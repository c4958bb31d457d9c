/*
 * Holds the Spanish wording of the program's texts in a single constant, looked up by the English
 * text that each entry translates. It runs no code of its own: what it gives is a table of strings
 * checked against a shared type when the program is compiled. Some texts are fixed, while others
 * carry double-braced names that leave room for a file name, a number, a version or a reason. Its
 * texts range from one-word menu labels to whole sentences that tell the user what went wrong and
 * what to do next.
 */
import type { Translation } from './en';

/**
 * Values are written for the reader and need not follow the English word by word: the long text
 * about missing audio keeps just its first two statements, and the model is “modelo de voz” in
 * messages but “modelo de Whisper” in the file picker. Braced names must survive any rewording,
 * both of them where there are two, as with {{program}} and {{path}}. The message about the
 * project path quotes “Guardar el proyecto como…”, so it has to change along with that menu label.
 * Users are addressed as “tú”, and quotation marks become « ». Writing a key twice is a compile
 * error, so extend the entry that exists.
 */
export const es: Translation = {
  'Show Controls': 'Mostrar los controles',
  'Quillary is still there': 'Quillary sigue abierto',
  'Click here to bring the launch bar back.': 'Haz clic aquí para recuperar la barra.',
  Open: 'Abrir',
  Quit: 'Salir',
  'Stop Recording': 'Detener la grabación',
  'Recording: {{name}}': 'Grabando: {{name}}',
  File: 'Archivo',
  Edit: 'Editar',
  View: 'Ver',
  Window: 'Ventana',
  'Open Projects…': 'Abrir proyectos…',
  'Save Project…': 'Guardar el proyecto…',
  'Save Project As…': 'Guardar el proyecto como…',
  Reload: 'Recargar',
  'Force Reload': 'Forzar la recarga',
  Undo: 'Deshacer',
  Redo: 'Rehacer',
  Cut: 'Cortar',
  Copy: 'Copiar',
  Paste: 'Pegar',
  'Select All': 'Seleccionar todo',
  'Actual Size': 'Tamaño real',
  'Zoom In': 'Ampliar',
  'Zoom Out': 'Reducir',
  'Toggle Full Screen': 'Pantalla completa',
  Minimize: 'Minimizar',
  Close: 'Cerrar',
  Cancel: 'Cancelar',
  OK: 'Aceptar',
  'Unsaved Changes': 'Cambios sin guardar',
  'Unfinished Export': 'Exportación sin terminar',
  'An export isn’t finished yet.': 'Hay una exportación sin terminar.',
  'If you go on, its video is lost.': 'Si continúas, se perderá su vídeo.',
  'Discard Export': 'Descartar la exportación',
  'You have unsaved changes.': 'Hay cambios sin guardar.',
  'Do you want to save your project before closing?':
    '¿Quieres guardar el proyecto antes de cerrar?',
  'Do you want to save your project before reloading?':
    '¿Quieres guardar el proyecto antes de recargar?',
  'Save & Close': 'Guardar y cerrar',
  'Discard & Close': 'Descartar y cerrar',
  'Save & Reload': 'Guardar y recargar',
  'Discard & Reload': 'Descartar y recargar',
  'This window has stopped working.': 'Esta ventana ha dejado de funcionar.',
  'Reload it to go on from what was last saved.':
    'Recárgala para seguir desde lo último que se guardó.',
  'The recording is saved up to this moment. Reload the window to open it.':
    'La grabación está guardada hasta este momento. Recarga la ventana para abrirla.',
  'Quillary has to close.': 'Quillary tiene que cerrarse.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    'El navegador que muestra sus ventanas se cierra una y otra vez. Lo guardado y lo grabado siguen ahí.',
  'Quillary had to open its windows again.': 'Quillary ha tenido que volver a abrir sus ventanas.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    'El navegador que las muestra se cerró de forma inesperada. Lo guardado y lo grabado hasta entonces siguen ahí.',
  '“{{name}}” already exists. Do you want to replace it?':
    '«{{name}}» ya existe. ¿Quieres reemplazarlo?',
  Replace: 'Reemplazar',
  'Media from the Web': 'Archivos de la web',
  'This project shows or plays files from the web.':
    'Este proyecto muestra o reproduce archivos de la web.',
  'If you load them, {{hosts}} will know that you have opened it.':
    'Si los cargas, {{hosts}} sabrá que lo has abierto.',
  'Load Them': 'Cargarlos',
  'Leave Them Out': 'No cargarlos',
  'Open Quillary Project': 'Abrir un proyecto de Quillary',
  'Save Quillary Project': 'Guardar el proyecto de Quillary',
  'Quillary Project': 'Proyecto de Quillary',
  'Quillary Projects': 'Proyectos de Quillary',
  'All Files': 'Todos los archivos',
  'Choose recordings folder': 'Elegir la carpeta de grabaciones',
  'Save Exported Video': 'Guardar el vídeo exportado',
  'Save Exported GIF': 'Guardar el GIF exportado',
  'MP4 Video': 'Vídeo MP4',
  'GIF Image': 'Imagen GIF',
  'Video Files': 'Archivos de vídeo',
  'Audio Files': 'Archivos de audio',
  Executables: 'Programas',
  'Select Video File': 'Elegir un archivo de vídeo',
  'Select Audio File': 'Elegir un archivo de audio',
  'Import Media or Quillary Project': 'Importar un archivo o un proyecto de Quillary',
  'Media or Quillary Projects': 'Archivos o proyectos de Quillary',
  'Select Whisper Executable': 'Elegir el programa Whisper',
  'Select Whisper Model': 'Elegir el modelo de Whisper',
  'Save article': 'Guardar el artículo',
  'Web page': 'Página web',
  'Rich text': 'Texto enriquecido',
  'PDF document': 'Documento PDF',
  'Something else is about to be opened. Do you want to save your project first?':
    'Se va a abrir otra cosa. ¿Quieres guardar antes el proyecto?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    'Se va a abrir tu nueva grabación. ¿Quieres guardar antes el proyecto?',
  'Save & Open': 'Guardar y abrir',
  'Discard & Open': 'Descartar y abrir',
  'Save & Open Recording': 'Guardar y abrir la grabación',
  'Discard & Open Recording': 'Descartar y abrir la grabación',
  'Recording Saved': 'Grabación guardada',
  'Your new recording is saved, but not opened.':
    'Tu nueva grabación está guardada, pero no se ha abierto.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    'Para abrirla, elige «Abrir un vídeo» en el menú de la barra o «Editar un vídeo» en la página de inicio.',
  'Show in Folder': 'Mostrar en la carpeta',
  'Update Ready': 'Actualización lista',
  'Update Available': 'Actualización disponible',
  'Update Failed': 'Error al actualizar',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}} se ha descargado.',
  'Quillary {{version}} is available.': 'Quillary {{version}} está disponible.',
  'Install and restart now, or remind me later.':
    'Instálala y reinicia ahora, o recuérdamelo más tarde.',
  'Install & Restart': 'Instalar y reiniciar',
  Later: 'Más tarde',
  '“{{name}}” is part of this edit. Choose another name.':
    '«{{name}}» forma parte de esta edición. Elige otro nombre.',
  Captions: 'Subtítulos',
  'Keep Both': 'Conservar ambos',
  Screen: 'Pantalla',
  'Screen {{number}}': 'Pantalla {{number}}',
  'Screen {{number}} (Primary)': 'Pantalla {{number}} (principal)',
  'Screen Recording Permission Required': 'Se necesita permiso para grabar la pantalla',
  'Quillary needs screen recording permission to capture your screen.':
    'Quillary necesita permiso para grabar la pantalla.',
  'Screen Recording': 'Grabación de pantalla',
  'Microphone Permission Required': 'Se necesita permiso para usar el micrófono',
  'Quillary needs microphone permission to record audio.':
    'Quillary necesita permiso para usar el micrófono y grabar sonido.',
  Microphone: 'Micrófono',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    'Abre Ajustes del Sistema > Privacidad y seguridad > {{pane}}, activa Quillary y vuelve a intentarlo.',
  'Open System Settings': 'Abrir Ajustes del Sistema',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    'No hay permiso para grabar la pantalla. Permítelo en Ajustes del Sistema y reinicia el programa.',
  'Microphone permission not granted. Please allow access in System Settings.':
    'No hay permiso para usar el micrófono. Permítelo en Ajustes del Sistema.',
  'Failed to save project file': 'No se pudo guardar el archivo del proyecto',
  'Failed to load project file': 'No se pudo cargar el archivo del proyecto',
  'Failed to load current project file': 'No se pudo cargar el archivo del proyecto actual',
  'Failed to open project file': 'No se pudo abrir el archivo del proyecto',
  'Failed to open projects folder.': 'No se pudo abrir la carpeta de proyectos.',
  'Failed to open recordings folder.': 'No se pudo abrir la carpeta de grabaciones.',
  'Failed to set recordings folder': 'No se pudo cambiar la carpeta de grabaciones',
  'Project name is required': 'El proyecto necesita un nombre',
  'A copy of this project already uses this name': 'Una copia de este proyecto ya usa ese nombre',
  'A different project already uses this name': 'Otro proyecto ya usa ese nombre',
  'Unable to verify project identity for the chosen name':
    'No se puede comprobar qué proyecto tiene ya ese nombre',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    'Ya no se puede guardar el proyecto en ese lugar. Usa «Guardar el proyecto como…» para elegir un archivo.',
  'Failed to read project file: {{reason}}': 'No se pudo leer el archivo del proyecto: {{reason}}',
  'The version before it is kept in “{{name}}”.': 'La versión anterior se conserva en «{{name}}».',
  'other version': 'otra versión',
  'Invalid project file format': 'El archivo no es un proyecto válido',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    'Este proyecto se guardó con una versión más reciente de Quillary. Actualiza Quillary para abrirlo.',
  'Project file is missing a video path': 'Al archivo del proyecto le falta la ruta del vídeo',
  'Project file is missing a valid video path':
    'Al archivo del proyecto le falta una ruta de vídeo válida',
  'Project video file not found: {{path}}': 'No se encuentra el vídeo del proyecto: {{path}}',
  'The disk is full. Free some space and try again.':
    'El disco está lleno. Libera espacio e inténtalo de nuevo.',
  'Its folder can’t be written to. Choose another one.':
    'No se puede escribir en esa carpeta. Elige otra.',
  'Its folder is out of reach. Is its disk connected?':
    'No se puede acceder a la carpeta. ¿Está conectado su disco?',
  'The name is too long.': 'El nombre es demasiado largo.',
  'Failed to save exported video': 'No se pudo guardar el vídeo exportado',
  'Failed to write exported video': 'No se pudo escribir el vídeo exportado',
  'Failed to store video': 'No se pudo guardar el vídeo',
  'Failed to open file picker': 'No se pudo abrir el selector de archivos',
  'Failed to open audio file picker': 'No se pudo abrir el selector de archivos de audio',
  'This video is damaged or incomplete. Open a complete copy of it.':
    'Este vídeo está dañado o incompleto. Abre una copia completa.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    'No se encuentra este archivo. Si su nombre termina en un espacio o tiene caracteres ilegibles, cámbialo.',
  'This file is no video, or a damaged one.': 'Este archivo no es un vídeo o está dañado.',
  'The speech model can’t be read. Delete it and download it again.':
    'No se puede leer el modelo de voz. Elimínalo y descárgalo de nuevo.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    'El reconocimiento de voz se ha cerrado de forma inesperada. Cierra otros programas e inténtalo de nuevo.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    'La grabación no tiene sonido que transcribir. Los subtítulos necesitan una pista de audio.',
  'Whisper model download timed out.': 'La descarga del modelo de voz ha tardado demasiado.',
  'There is no internet connection. Check it, then try again.':
    'No hay conexión a internet. Compruébala e inténtalo de nuevo.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    'No se puede acceder al servidor del modelo de voz. Inténtalo más tarde o desde otra red.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    'La conexión con el modelo de voz no es segura. Comprueba la fecha de este ordenador o prueba con otra red.',
  'The connection broke off before the speech model was complete.':
    'La conexión se cortó antes de terminar de descargar el modelo de voz.',
  'Generated {{count}} caption cues.': 'Subtítulos creados: {{count}}',
  'Preparing your recording': 'Preparando tu grabación',
  'Uploading your video': 'Subiendo tu vídeo',
  'Processing on Quillary': 'Procesando en Quillary',
  Ready: 'Listo',
  'Sign-in timed out': 'El inicio de sesión ha tardado demasiado',
  'Sign-in was refused': 'Se ha rechazado el inicio de sesión',
  'The browser could not be opened': 'No se pudo abrir el navegador',
  'Signing you in…': 'Iniciando sesión…',
  'One moment.': 'Un momento.',
  "You're signed in": 'Sesión iniciada',
  'Return to Quillary. You can close this tab.': 'Vuelve a Quillary. Puedes cerrar esta pestaña.',
  'Sign-in failed': 'No se pudo iniciar sesión',
  'This sign-in is over': 'Este inicio de sesión ya terminó',
  'Return to Quillary and try again.': 'Vuelve a Quillary e inténtalo de nuevo.',
  'Processing is taking longer than expected.':
    'El procesamiento está tardando más de lo previsto.',
  'Quillary’s answer can’t be read. Try again later.':
    'No se puede leer la respuesta de Quillary. Inténtalo de nuevo más tarde.',
  'Quillary takes too long to answer. Try again later.':
    'Quillary tarda demasiado en responder. Inténtalo de nuevo más tarde.',
  'Script not found.': 'No se encuentra el guion.',
  'The article could not be generated.': 'No se pudo crear el artículo.',
  'The article could not be translated.': 'No se pudo traducir el artículo.',
  'Export failed.': 'La exportación falló.',
  'Cannot load voices.': 'No se pudieron cargar las voces.',
  'Audio download failed.': 'No se pudo descargar el sonido.',
  'Export download failed.': 'No se pudo descargar el archivo.',
  'The exported file is too large.': 'El archivo exportado es demasiado grande.',
  'The voiceover file is too large.': 'El archivo de la locución es demasiado grande.',
  'Upload could not be prepared.': 'No se pudo preparar la subida.',
  'Playlist not created.': 'No se creó la lista.',
  'Request failed ({{status}})': 'La petición falló ({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'No se pudo preparar el vídeo para Quillary: {{reason}}',
  'Untitled video': 'Vídeo sin título',
  'This recording is not on Quillary yet.': 'Esta grabación aún no está en Quillary.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    'Subtítulos creados: {{count}} (del micrófono)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    'Subtítulos creados: {{count}} (del sonido del sistema)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    'Subtítulos creados: {{count}} (de la grabación de la webcam)',
  'What was downloaded is not a speech model.': 'Lo descargado no es un modelo de voz.',
  'Whisper model download failed with status {{status}}.':
    'La descarga del modelo de voz falló con el estado {{status}}.',
  'Cannot record Quillary windows. Please select another app window.':
    'Las ventanas de Quillary no se pueden grabar. Elige la de otro programa.',
  'Selected window is no longer available. Please choose the window again.':
    'La ventana elegida ya no existe. Vuelve a elegirla.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'El programa de grabación de ScreenCaptureKit no se inició a tiempo',
  'Native capture helper exited before recording started':
    'El programa de grabación se cerró antes de empezar a grabar',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    'Falta {{program}} en esta versión de la aplicación ({{path}}). Reinstala o actualiza la aplicación.',
};
