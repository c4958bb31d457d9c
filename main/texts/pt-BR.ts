/*
 * Provides the Brazilian Portuguese texts for the desktop app's menus, dialogs, pickers,
 * permission requests, update notices, error messages and browser sign-in pages. The English text
 * itself is the key, so rewording a sentence in English means changing its key here too, or the
 * entry no longer belongs to it. The values are finished sentences or labels, with {{…}} where a
 * name, number, path or reason is to be inserted. There is no code to run beyond building this one
 * object, and the type import adds no dependency at run time.
 */
import type { Translation } from './en';

/**
 * The export is called ptBR because an identifier cannot contain the hyphen of the language tag
 * pt-BR. Within sentences the app name mostly takes the masculine article, which merges with
 * prepositions as in do, no and ao Quillary, so replacing the name means checking these words too.
 * “Legendas criadas: {{count}}” reads correctly for 1 as well as 12, since nothing has to agree
 * with the number. “Gravação de Tela” is capitalised as the name of a settings section, unlike
 * “gravação da tela” in running text. “Salvar o projeto como…” appears both as a menu label and
 * quoted in the project path message, so keep the two identical.
 */
export const ptBR: Translation = {
  'Show Controls': 'Mostrar os controles',
  'Quillary is still there': 'O Quillary continua aberto',
  'Click here to bring the launch bar back.': 'Clique aqui para trazer a barra de volta.',
  Open: 'Abrir',
  Quit: 'Sair',
  'Stop Recording': 'Parar a gravação',
  'Recording: {{name}}': 'Gravando: {{name}}',
  File: 'Arquivo',
  Edit: 'Editar',
  View: 'Exibir',
  Window: 'Janela',
  'Open Projects…': 'Abrir projetos…',
  'Save Project…': 'Salvar o projeto…',
  'Save Project As…': 'Salvar o projeto como…',
  Reload: 'Recarregar',
  'Force Reload': 'Forçar recarga',
  Undo: 'Desfazer',
  Redo: 'Refazer',
  Cut: 'Recortar',
  Copy: 'Copiar',
  Paste: 'Colar',
  'Select All': 'Selecionar tudo',
  'Actual Size': 'Tamanho real',
  'Zoom In': 'Ampliar',
  'Zoom Out': 'Reduzir',
  'Toggle Full Screen': 'Tela cheia',
  Minimize: 'Minimizar',
  Close: 'Fechar',
  Cancel: 'Cancelar',
  OK: 'OK',
  'Unsaved Changes': 'Alterações não salvas',
  'Unfinished Export': 'Exportação não concluída',
  'An export isn’t finished yet.': 'Uma exportação ainda não foi concluída.',
  'If you go on, its video is lost.': 'Se você continuar, o vídeo será perdido.',
  'Discard Export': 'Descartar exportação',
  'You have unsaved changes.': 'Há alterações não salvas.',
  'Do you want to save your project before closing?': 'Deseja salvar o projeto antes de fechar?',
  'Do you want to save your project before reloading?':
    'Deseja salvar o projeto antes de recarregar?',
  'Save & Close': 'Salvar e fechar',
  'Discard & Close': 'Descartar e fechar',
  'Save & Reload': 'Salvar e recarregar',
  'Discard & Reload': 'Descartar e recarregar',
  'This window has stopped working.': 'Esta janela parou de funcionar.',
  'Reload it to go on from what was last saved.':
    'Recarregue-a para continuar do que foi salvo por último.',
  'The recording is saved up to this moment. Reload the window to open it.':
    'A gravação está salva até este momento. Recarregue a janela para abri-la.',
  'Quillary has to close.': 'O Quillary precisa fechar.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    'O navegador por trás das janelas encerra toda hora. O que foi salvo ou gravado continua lá.',
  'Quillary had to open its windows again.': 'O Quillary precisou reabrir as janelas.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    'O navegador por trás delas encerrou inesperadamente. O que foi salvo ou gravado até então continua lá.',
  '“{{name}}” already exists. Do you want to replace it?':
    '“{{name}}” já existe. Deseja substituí-lo?',
  Replace: 'Substituir',
  'Media from the Web': 'Mídia da web',
  'This project shows or plays files from the web.':
    'Este projeto mostra ou reproduz arquivos da web.',
  'If you load them, {{hosts}} will know that you have opened it.':
    'Se você os carregar, {{hosts}} saberá que você o abriu.',
  'Load Them': 'Carregar',
  'Leave Them Out': 'Não carregar',
  'Open Quillary Project': 'Abrir projeto do Quillary',
  'Save Quillary Project': 'Salvar projeto do Quillary',
  'Quillary Project': 'Projeto do Quillary',
  'Quillary Projects': 'Projetos do Quillary',
  'All Files': 'Todos os arquivos',
  'Choose recordings folder': 'Escolher a pasta de gravações',
  'Save Exported Video': 'Salvar o vídeo exportado',
  'Save Exported GIF': 'Salvar o GIF exportado',
  'MP4 Video': 'Vídeo MP4',
  'GIF Image': 'Imagem GIF',
  'Video Files': 'Arquivos de vídeo',
  'Audio Files': 'Arquivos de áudio',
  Executables: 'Programas',
  'Select Video File': 'Escolher arquivo de vídeo',
  'Select Audio File': 'Escolher arquivo de áudio',
  'Import Media or Quillary Project': 'Importar mídia ou projeto do Quillary',
  'Media or Quillary Projects': 'Mídia ou projetos do Quillary',
  'Select Whisper Executable': 'Escolher o programa Whisper',
  'Select Whisper Model': 'Escolher o modelo do Whisper',
  'Save article': 'Salvar o artigo',
  'Web page': 'Página da web',
  'Rich text': 'Texto formatado',
  'PDF document': 'Documento PDF',
  'Something else is about to be opened. Do you want to save your project first?':
    'Outra coisa está prestes a ser aberta. Deseja salvar o projeto antes?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    'Sua nova gravação está prestes a ser aberta. Deseja salvar o projeto antes?',
  'Save & Open': 'Salvar e abrir',
  'Discard & Open': 'Descartar e abrir',
  'Save & Open Recording': 'Salvar e abrir a gravação',
  'Discard & Open Recording': 'Descartar e abrir a gravação',
  'Recording Saved': 'Gravação salva',
  'Your new recording is saved, but not opened.': 'Sua nova gravação foi salva, mas não aberta.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    'Para abri-la, escolha “Abrir um vídeo” no menu da barra ou “Editar um vídeo” na página inicial.',
  'Show in Folder': 'Mostrar na pasta',
  'Update Ready': 'Atualização pronta',
  'Update Available': 'Atualização disponível',
  'Update Failed': 'Falha na atualização',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}} foi baixado.',
  'Quillary {{version}} is available.': 'Quillary {{version}} está disponível.',
  'Install and restart now, or remind me later.': 'Instale e reinicie agora, ou lembre-me depois.',
  'Install & Restart': 'Instalar e reiniciar',
  Later: 'Mais tarde',
  '“{{name}}” is part of this edit. Choose another name.':
    '“{{name}}” faz parte desta edição. Escolha outro nome.',
  Captions: 'Legendas',
  'Keep Both': 'Manter ambos',
  Screen: 'Tela',
  'Screen {{number}}': 'Tela {{number}}',
  'Screen {{number}} (Primary)': 'Tela {{number}} (principal)',
  'Screen Recording Permission Required': 'É preciso permitir a gravação da tela',
  'Quillary needs screen recording permission to capture your screen.':
    'O Quillary precisa de permissão para gravar sua tela.',
  'Screen Recording': 'Gravação de Tela',
  'Microphone Permission Required': 'É preciso permitir o uso do microfone',
  'Quillary needs microphone permission to record audio.':
    'O Quillary precisa do microfone para gravar áudio.',
  Microphone: 'Microfone',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    'Abra Ajustes do Sistema > Privacidade e Segurança > {{pane}}, ative o Quillary e tente de novo.',
  'Open System Settings': 'Abrir Ajustes do Sistema',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    'A gravação da tela não foi permitida. Permita nos Ajustes do Sistema e reinicie o programa.',
  'Microphone permission not granted. Please allow access in System Settings.':
    'O uso do microfone não foi permitido. Permita nos Ajustes do Sistema.',
  'Failed to save project file': 'Não foi possível salvar o arquivo do projeto',
  'Failed to load project file': 'Não foi possível carregar o arquivo do projeto',
  'Failed to load current project file': 'Não foi possível carregar o arquivo do projeto atual',
  'Failed to open project file': 'Não foi possível abrir o arquivo do projeto',
  'Failed to open projects folder.': 'Não foi possível abrir a pasta de projetos.',
  'Failed to open recordings folder.': 'Não foi possível abrir a pasta de gravações.',
  'Failed to set recordings folder': 'Não foi possível mudar a pasta de gravações',
  'Project name is required': 'O projeto precisa de um nome',
  'A copy of this project already uses this name': 'Uma cópia deste projeto já usa esse nome',
  'A different project already uses this name': 'Outro projeto já usa esse nome',
  'Unable to verify project identity for the chosen name':
    'Não é possível verificar qual projeto já usa esse nome',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    'Não é mais possível salvar o projeto nesse local. Use “Salvar o projeto como…” para escolher um arquivo.',
  'Failed to read project file: {{reason}}':
    'Não foi possível ler o arquivo do projeto: {{reason}}',
  'The version before it is kept in “{{name}}”.': 'A versão anterior está guardada em “{{name}}”.',
  'other version': 'outra versão',
  'Invalid project file format': 'O arquivo não é um projeto válido',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    'Este projeto foi salvo por uma versão mais recente do Quillary. Atualize o Quillary para abri-lo.',
  'Project file is missing a video path': 'Falta o caminho do vídeo no arquivo do projeto',
  'Project file is missing a valid video path':
    'Falta um caminho de vídeo válido no arquivo do projeto',
  'Project video file not found: {{path}}': 'O vídeo do projeto não foi encontrado: {{path}}',
  'The disk is full. Free some space and try again.':
    'O disco está cheio. Libere espaço e tente de novo.',
  'Its folder can’t be written to. Choose another one.':
    'Não é possível gravar nessa pasta. Escolha outra.',
  'Its folder is out of reach. Is its disk connected?':
    'Não é possível acessar a pasta. O disco dela está conectado?',
  'The name is too long.': 'O nome é longo demais.',
  'Failed to save exported video': 'Não foi possível salvar o vídeo exportado',
  'Failed to write exported video': 'Não foi possível gravar o vídeo exportado',
  'Failed to store video': 'Não foi possível salvar o vídeo',
  'Failed to open file picker': 'Não foi possível abrir o seletor de arquivos',
  'Failed to open audio file picker': 'Não foi possível abrir o seletor de arquivos de áudio',
  'This video is damaged or incomplete. Open a complete copy of it.':
    'Este vídeo está danificado ou incompleto. Abra uma cópia completa dele.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    'Não foi possível encontrar este arquivo. Se o nome terminar com um espaço ou tiver caracteres ilegíveis, renomeie-o.',
  'This file is no video, or a damaged one.': 'Este arquivo não é um vídeo ou está danificado.',
  'The speech model can’t be read. Delete it and download it again.':
    'Não é possível ler o modelo de fala. Exclua-o e baixe-o de novo.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    'O reconhecimento de fala foi encerrado inesperadamente. Feche outros programas e tente de novo.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    'A gravação não tem som para transcrever. As legendas precisam de uma faixa de áudio.',
  'Whisper model download timed out.': 'O download do modelo de fala demorou demais.',
  'There is no internet connection. Check it, then try again.':
    'Não há conexão com a internet. Verifique-a e tente de novo.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    'Não é possível acessar o servidor do modelo de fala. Tente mais tarde ou em outra rede.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    'A conexão com o modelo de fala não é segura. Verifique a data deste computador ou tente outra rede.',
  'The connection broke off before the speech model was complete.':
    'A conexão caiu antes de o modelo de fala estar completo.',
  'Generated {{count}} caption cues.': 'Legendas criadas: {{count}}',
  'Preparing your recording': 'Preparando a sua gravação',
  'Uploading your video': 'Enviando o seu vídeo',
  'Processing on Quillary': 'Processando no Quillary',
  Ready: 'Pronto',
  'Sign-in timed out': 'O login demorou demais',
  'Sign-in was refused': 'O login foi recusado',
  'The browser could not be opened': 'Não foi possível abrir o navegador',
  'Signing you in…': 'Entrando…',
  'One moment.': 'Um momento.',
  "You're signed in": 'Você entrou',
  'Return to Quillary. You can close this tab.': 'Volte ao Quillary. Você pode fechar esta aba.',
  'Sign-in failed': 'Não foi possível entrar',
  'This sign-in is over': 'Este login já foi encerrado',
  'Return to Quillary and try again.': 'Volte ao Quillary e tente de novo.',
  'Processing is taking longer than expected.':
    'O processamento está demorando mais que o esperado.',
  'Quillary’s answer can’t be read. Try again later.':
    'Não foi possível ler a resposta do Quillary. Tente novamente mais tarde.',
  'Quillary takes too long to answer. Try again later.':
    'O Quillary está demorando demais para responder. Tente novamente mais tarde.',
  'Script not found.': 'O roteiro não foi encontrado.',
  'The article could not be generated.': 'Não foi possível criar o artigo.',
  'The article could not be translated.': 'Não foi possível traduzir o artigo.',
  'Export failed.': 'A exportação falhou.',
  'Cannot load voices.': 'Não foi possível carregar as vozes.',
  'Audio download failed.': 'Não foi possível baixar o áudio.',
  'Export download failed.': 'Não foi possível baixar o arquivo.',
  'The exported file is too large.': 'O arquivo exportado é grande demais.',
  'The voiceover file is too large.': 'O arquivo da locução é grande demais.',
  'Upload could not be prepared.': 'Não foi possível preparar o envio.',
  'Playlist not created.': 'A playlist não foi criada.',
  'Request failed ({{status}})': 'O pedido falhou ({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'Não foi possível preparar o vídeo para o Quillary: {{reason}}',
  'Untitled video': 'Vídeo sem título',
  'This recording is not on Quillary yet.': 'Esta gravação ainda não está no Quillary.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    'Legendas criadas: {{count}} (do microfone)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    'Legendas criadas: {{count}} (do som do sistema)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    'Legendas criadas: {{count}} (da gravação da webcam)',
  'What was downloaded is not a speech model.': 'O que foi baixado não é um modelo de fala.',
  'Whisper model download failed with status {{status}}.':
    'O modelo de fala não pôde ser baixado (status {{status}}).',
  'Cannot record Quillary windows. Please select another app window.':
    'As janelas do Quillary não podem ser gravadas. Escolha a de outro programa.',
  'Selected window is no longer available. Please choose the window again.':
    'A janela escolhida não existe mais. Escolha-a de novo.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'O programa de gravação do ScreenCaptureKit não iniciou a tempo',
  'Native capture helper exited before recording started':
    'O programa de gravação foi encerrado antes de começar a gravar',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    '{{program}} não está nesta versão do app ({{path}}). Reinstale ou atualize o app.',
};
