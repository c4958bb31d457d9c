export { type Keystroke, readKey } from '../shell/page/readKey';
