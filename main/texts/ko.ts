/*
 * Supplies the Korean wording for the app's menus, dialogs, file pickers, permission prompts,
 * update notices, error messages and sign-in pages. It is one flat table: the English sentence is
 * the key and the Korean sentence is the value, so a lookup needs the exact English text and the
 * order of entries does not matter. Nothing is computed here, and the values are plain strings in
 * which {{…}} marks a spot for a runtime value. The import brings in only a type, which is erased
 * on compiling, so this table does not load the English module at run time.
 */
import type { Translation } from './en';

/**
 * Keys must match the English text character for character, including the curly ’ and “ ”, the
 * single … character and the final full stop; "You're signed in" is the exception with a straight
 * apostrophe. Placeholder names stay untranslated, though they may move within the sentence.
 * Korean particles depend on the last sound of the word before them, which is unknown for an
 * inserted value, hence the double forms 이(가), 은(는) and 을(를). Counts need no plural form: a count
 * of 1 or 12 gives 자막 1개를 or 자막 12개를. The untrusted path message quotes the 'Save Project As…'
 * label, so change both together.
 */
export const ko: Translation = {
  'Show Controls': '컨트롤 표시',
  'Quillary is still there': 'Quillary가 아직 실행 중입니다',
  'Click here to bring the launch bar back.': '녹화 바를 다시 표시하려면 여기를 클릭하세요.',
  Open: '열기',
  Quit: '종료',
  'Stop Recording': '녹화 중지',
  'Recording: {{name}}': '녹화 중: {{name}}',
  File: '파일',
  Edit: '편집',
  View: '보기',
  Window: '창',
  'Open Projects…': '프로젝트 열기…',
  'Save Project…': '프로젝트 저장…',
  'Save Project As…': '프로젝트를 다른 이름으로 저장…',
  Reload: '다시 로드',
  'Force Reload': '강제로 다시 로드',
  Undo: '실행 취소',
  Redo: '다시 실행',
  Cut: '잘라내기',
  Copy: '복사',
  Paste: '붙여넣기',
  'Select All': '모두 선택',
  'Actual Size': '실제 크기',
  'Zoom In': '확대',
  'Zoom Out': '축소',
  'Toggle Full Screen': '전체 화면',
  Minimize: '최소화',
  Close: '닫기',
  Cancel: '취소',
  OK: '확인',
  'Unsaved Changes': '저장되지 않은 변경 사항',
  'Unfinished Export': '완료되지 않은 내보내기',
  'An export isn’t finished yet.': '내보내기가 아직 완료되지 않았습니다.',
  'If you go on, its video is lost.': '계속하면 해당 동영상이 사라집니다.',
  'Discard Export': '내보내기 버리기',
  'You have unsaved changes.': '저장되지 않은 변경 사항이 있습니다.',
  'Do you want to save your project before closing?': '닫기 전에 프로젝트를 저장할까요?',
  'Do you want to save your project before reloading?': '다시 로드하기 전에 프로젝트를 저장할까요?',
  'Save & Close': '저장 후 닫기',
  'Discard & Close': '버리고 닫기',
  'Save & Reload': '저장 후 다시 로드',
  'Discard & Reload': '버리고 다시 로드',
  'This window has stopped working.': '이 창이 작동을 멈췄습니다.',
  'Reload it to go on from what was last saved.':
    '다시 로드하면 마지막으로 저장된 상태부터 계속할 수 있습니다.',
  'The recording is saved up to this moment. Reload the window to open it.':
    '녹화는 이 시점까지 저장되었습니다. 창을 다시 로드하면 열 수 있습니다.',
  'Quillary has to close.': 'Quillary를 닫아야 합니다.',
  'The browser behind its windows keeps ending. What was saved or recorded is still there.':
    '창을 표시하는 브라우저가 계속 종료됩니다. 저장하거나 녹화한 내용은 그대로 있습니다.',
  'Quillary had to open its windows again.': 'Quillary가 창을 다시 열어야 했습니다.',
  'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.':
    '창을 표시하는 브라우저가 예기치 않게 종료되었습니다. 그때까지 저장하거나 녹화한 내용은 그대로 있습니다.',
  '“{{name}}” already exists. Do you want to replace it?':
    '“{{name}}”이(가) 이미 있습니다. 바꿀까요?',
  Replace: '바꾸기',
  'Media from the Web': '웹의 미디어',
  'This project shows or plays files from the web.':
    '이 프로젝트는 웹에 있는 파일을 표시하거나 재생합니다.',
  'If you load them, {{hosts}} will know that you have opened it.':
    '파일을 불러오면 {{hosts}}에서 프로젝트를 열었음을 알게 됩니다.',
  'Load Them': '불러오기',
  'Leave Them Out': '불러오지 않기',
  'Open Quillary Project': 'Quillary 프로젝트 열기',
  'Save Quillary Project': 'Quillary 프로젝트 저장',
  'Quillary Project': 'Quillary 프로젝트',
  'Quillary Projects': 'Quillary 프로젝트',
  'All Files': '모든 파일',
  'Choose recordings folder': '녹화 폴더 선택',
  'Save Exported Video': '내보낸 동영상 저장',
  'Save Exported GIF': '내보낸 GIF 저장',
  'MP4 Video': 'MP4 동영상',
  'GIF Image': 'GIF 이미지',
  'Video Files': '동영상 파일',
  'Audio Files': '오디오 파일',
  Executables: '실행 파일',
  'Select Video File': '동영상 파일 선택',
  'Select Audio File': '오디오 파일 선택',
  'Import Media or Quillary Project': '미디어 또는 Quillary 프로젝트 가져오기',
  'Media or Quillary Projects': '미디어 또는 Quillary 프로젝트',
  'Select Whisper Executable': 'Whisper 실행 파일 선택',
  'Select Whisper Model': 'Whisper 모델 선택',
  'Save article': '문서 저장',
  'Web page': '웹 페이지',
  'Rich text': '서식 있는 텍스트',
  'PDF document': 'PDF 문서',
  'Something else is about to be opened. Do you want to save your project first?':
    '다른 항목이 곧 열립니다. 먼저 프로젝트를 저장할까요?',
  'Your new recording is about to be opened. Do you want to save your project first?':
    '새 녹화가 곧 열립니다. 먼저 프로젝트를 저장할까요?',
  'Save & Open': '저장 후 열기',
  'Discard & Open': '버리고 열기',
  'Save & Open Recording': '저장 후 녹화 열기',
  'Discard & Open Recording': '버리고 녹화 열기',
  'Recording Saved': '녹화 저장됨',
  'Your new recording is saved, but not opened.': '새 녹화를 저장했지만 열지 않았습니다.',
  'To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.':
    '열려면 녹화 바 메뉴에서 “동영상 파일 열기”를, 또는 홈에서 “동영상 편집”을 선택하세요.',
  'Show in Folder': '폴더에서 보기',
  'Update Ready': '업데이트 준비됨',
  'Update Available': '업데이트 있음',
  'Update Failed': '업데이트 실패',
  'Quillary {{version}} has been downloaded.': 'Quillary {{version}}을(를) 다운로드했습니다.',
  'Quillary {{version}} is available.': 'Quillary {{version}}을(를) 사용할 수 있습니다.',
  'Install and restart now, or remind me later.':
    '지금 설치하고 다시 시작하거나 나중에 알림을 받으세요.',
  'Install & Restart': '설치 후 다시 시작',
  Later: '나중에',
  '“{{name}}” is part of this edit. Choose another name.':
    '“{{name}}”은(는) 이 편집에 쓰이고 있습니다. 다른 이름을 고르세요.',
  Captions: '자막',
  'Keep Both': '둘 다 유지',
  Screen: '화면',
  'Screen {{number}}': '화면 {{number}}',
  'Screen {{number}} (Primary)': '화면 {{number}}(주 화면)',
  'Screen Recording Permission Required': '화면 기록 권한 필요',
  'Quillary needs screen recording permission to capture your screen.':
    '화면을 녹화하려면 Quillary에 화면 기록 권한이 필요합니다.',
  'Screen Recording': '화면 기록',
  'Microphone Permission Required': '마이크 권한 필요',
  'Quillary needs microphone permission to record audio.':
    '소리를 녹음하려면 Quillary에 마이크 권한이 필요합니다.',
  Microphone: '마이크',
  'Please open System Settings > Privacy & Security > {{pane}}, make sure Quillary is toggled ON, then try recording again.':
    '시스템 설정 > 개인정보 보호 및 보안 > {{pane}}에서 Quillary를 켠 다음 다시 녹화해 보세요.',
  'Open System Settings': '시스템 설정 열기',
  'Screen recording permission not granted. Please allow access in System Settings and restart the app.':
    '화면 기록 권한이 없습니다. 시스템 설정에서 허용한 다음 앱을 다시 시작하세요.',
  'Microphone permission not granted. Please allow access in System Settings.':
    '마이크 권한이 없습니다. 시스템 설정에서 허용하세요.',
  'Failed to save project file': '프로젝트 파일을 저장하지 못했습니다',
  'Failed to load project file': '프로젝트 파일을 불러오지 못했습니다',
  'Failed to load current project file': '현재 프로젝트 파일을 불러오지 못했습니다',
  'Failed to open project file': '프로젝트 파일을 열지 못했습니다',
  'Failed to open projects folder.': '프로젝트 폴더를 열지 못했습니다.',
  'Failed to open recordings folder.': '녹화 폴더를 열지 못했습니다.',
  'Failed to set recordings folder': '녹화 폴더를 바꾸지 못했습니다',
  'Project name is required': '프로젝트 이름이 필요합니다',
  'A copy of this project already uses this name':
    '이 프로젝트의 사본이 이미 이 이름을 사용하고 있습니다',
  'A different project already uses this name': '다른 프로젝트가 이미 이 이름을 사용하고 있습니다',
  'Unable to verify project identity for the chosen name':
    '이 이름을 이미 사용 중인 프로젝트를 확인할 수 없습니다',
  'Project path is no longer trusted. Use Save As to choose a project file.':
    '더 이상 해당 위치에 프로젝트를 저장할 수 없습니다. “프로젝트를 다른 이름으로 저장…”으로 파일을 선택하세요.',
  'Failed to read project file: {{reason}}': '프로젝트 파일을 읽지 못했습니다: {{reason}}',
  'The version before it is kept in “{{name}}”.': '이전 버전은 “{{name}}”에 보관되어 있습니다.',
  'other version': '다른 버전',
  'Invalid project file format': '올바른 프로젝트 파일이 아닙니다',
  'This project was saved by a newer version of Quillary. Update Quillary to open it.':
    '이 프로젝트는 더 최신 버전의 Quillary에서 저장되었습니다. 열려면 Quillary를 업데이트하세요.',
  'Project file is missing a video path': '프로젝트 파일에 동영상 경로가 없습니다',
  'Project file is missing a valid video path': '프로젝트 파일에 올바른 동영상 경로가 없습니다',
  'Project video file not found: {{path}}': '프로젝트의 동영상 파일을 찾을 수 없습니다: {{path}}',
  'The disk is full. Free some space and try again.':
    '디스크가 가득 찼습니다. 공간을 비우고 다시 시도하세요.',
  'Its folder can’t be written to. Choose another one.':
    '해당 폴더에 쓸 수 없습니다. 다른 폴더를 선택하세요.',
  'Its folder is out of reach. Is its disk connected?':
    '폴더에 접근할 수 없습니다. 디스크가 연결되어 있는지 확인하세요.',
  'The name is too long.': '이름이 너무 깁니다.',
  'Failed to save exported video': '내보낸 동영상을 저장하지 못했습니다',
  'Failed to write exported video': '내보낸 동영상을 쓰지 못했습니다',
  'Failed to store video': '동영상을 저장하지 못했습니다',
  'Failed to open file picker': '파일 선택 창을 열지 못했습니다',
  'Failed to open audio file picker': '오디오 파일 선택 창을 열지 못했습니다',
  'This video is damaged or incomplete. Open a complete copy of it.':
    '이 동영상은 손상되었거나 완전하지 않습니다. 온전한 사본을 여세요.',
  'This file can’t be found. If its name ends in a space or has unreadable characters, rename it.':
    '이 파일을 찾을 수 없습니다. 이름이 공백으로 끝나거나 읽을 수 없는 문자가 있으면 이름을 바꾸세요.',
  'This file is no video, or a damaged one.': '이 파일은 동영상이 아니거나 손상되었습니다.',
  'The speech model can’t be read. Delete it and download it again.':
    '음성 모델을 읽을 수 없습니다. 삭제한 다음 다시 다운로드하세요.',
  'Speech recognition has ended unexpectedly. Close other programs, then try again.':
    '음성 인식이 예기치 않게 종료되었습니다. 다른 프로그램을 닫은 후 다시 시도하세요.',
  'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.':
    '녹화에 받아 적을 소리가 없습니다. 자막을 만들려면 오디오 트랙이 필요합니다.',
  'Whisper model download timed out.': '음성 모델 다운로드 시간이 초과되었습니다.',
  'There is no internet connection. Check it, then try again.':
    '인터넷에 연결되어 있지 않습니다. 연결을 확인한 후 다시 시도하세요.',
  'The server with the speech model can’t be reached. Try again later, or in another network.':
    '음성 모델이 있는 서버에 연결할 수 없습니다. 나중에 또는 다른 네트워크에서 다시 시도하세요.',
  'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.':
    '음성 모델로의 연결이 안전하지 않습니다. 이 컴퓨터의 날짜를 확인하거나 다른 네트워크에서 시도하세요.',
  'The connection broke off before the speech model was complete.':
    '음성 모델을 모두 받기 전에 연결이 끊겼습니다.',
  'Generated {{count}} caption cues.': '자막 {{count}}개를 만들었습니다',
  'Preparing your recording': '녹화 준비 중',
  'Uploading your video': '동영상 업로드 중',
  'Processing on Quillary': 'Quillary에서 처리 중',
  Ready: '완료',
  'Sign-in timed out': '로그인 시간이 초과되었습니다',
  'Sign-in was refused': '로그인이 거부되었습니다',
  'The browser could not be opened': '브라우저를 열 수 없습니다',
  'Signing you in…': '로그인하는 중…',
  'One moment.': '잠시만 기다려 주세요.',
  "You're signed in": '로그인했습니다',
  'Return to Quillary. You can close this tab.': 'Quillary로 돌아가세요. 이 탭은 닫아도 됩니다.',
  'Sign-in failed': '로그인 실패',
  'This sign-in is over': '이 로그인은 이미 종료되었습니다',
  'Return to Quillary and try again.': 'Quillary로 돌아가서 다시 시도하세요.',
  'Processing is taking longer than expected.': '처리가 예상보다 오래 걸리고 있습니다.',
  'Quillary’s answer can’t be read. Try again later.':
    'Quillary의 응답을 읽을 수 없습니다. 나중에 다시 시도하세요.',
  'Quillary takes too long to answer. Try again later.':
    'Quillary의 응답이 너무 오래 걸립니다. 나중에 다시 시도하세요.',
  'Script not found.': '대본을 찾을 수 없습니다.',
  'The article could not be generated.': '문서를 만들지 못했습니다.',
  'The article could not be translated.': '문서를 번역하지 못했습니다.',
  'Export failed.': '내보내지 못했습니다.',
  'Cannot load voices.': '목소리를 불러오지 못했습니다.',
  'Audio download failed.': '소리를 다운로드하지 못했습니다.',
  'Export download failed.': '파일을 다운로드하지 못했습니다.',
  'The exported file is too large.': '내보낸 파일이 너무 큽니다.',
  'The voiceover file is too large.': '보이스오버 파일이 너무 큽니다.',
  'Upload could not be prepared.': '업로드를 준비하지 못했습니다.',
  'Playlist not created.': '재생 목록이 만들어지지 않았습니다.',
  'Request failed ({{status}})': '요청 실패({{status}})',
  'Could not prepare the video for Quillary: {{reason}}':
    'Quillary에 보낼 동영상을 준비하지 못했습니다: {{reason}}',
  'Untitled video': '제목 없는 동영상',
  'This recording is not on Quillary yet.': '이 녹화는 아직 Quillary에 없습니다.',
  'Generated {{count}} caption cues from the microphone audio sidecar.':
    '자막 {{count}}개를 만들었습니다 (마이크 소리에서)',
  'Generated {{count}} caption cues from the system audio sidecar.':
    '자막 {{count}}개를 만들었습니다 (시스템 소리에서)',
  'Generated {{count}} caption cues from the linked webcam recording.':
    '자막 {{count}}개를 만들었습니다 (웹캠 녹화에서)',
  'What was downloaded is not a speech model.': '다운로드한 파일이 음성 모델이 아닙니다.',
  'Whisper model download failed with status {{status}}.':
    '음성 모델을 다운로드하지 못했습니다(상태 {{status}}).',
  'Cannot record Quillary windows. Please select another app window.':
    'Quillary 창은 녹화할 수 없습니다. 다른 앱의 창을 선택하세요.',
  'Selected window is no longer available. Please choose the window again.':
    '선택한 창을 더 이상 사용할 수 없습니다. 창을 다시 선택하세요.',
  'Timed out waiting for ScreenCaptureKit recorder to start':
    'ScreenCaptureKit 녹화 프로그램이 제시간에 시작되지 않았습니다',
  'Native capture helper exited before recording started':
    '녹화가 시작되기 전에 녹화 프로그램이 종료되었습니다',
  '{{program}} is missing from this app build ({{path}}). Reinstall or update the app.':
    '이 앱 버전에 {{program}}이(가) 없습니다({{path}}). 앱을 다시 설치하거나 업데이트하세요.',
};
