export { makeColorsEven } from '../shell/page/makeColorsEven';
