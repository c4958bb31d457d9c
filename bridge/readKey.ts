export { readKey } from '../shell/page/readKey';
