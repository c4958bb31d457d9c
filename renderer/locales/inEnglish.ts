import { en } from './en';
import type { Translate } from './messages';
import { translateMessage } from './translateMessage';

/** For tests and benchmarks, which have no page around them. */
export const inEnglish: Translate = (key, values) => translateMessage(en, key, values);
