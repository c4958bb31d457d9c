/*
 * Starts the page: the three input helpers are set up first, then the language is loaded and React
 * draws the app. Nothing is drawn until the language has arrived.
 */
import './styles.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { AppRoot } from './AppRoot';
import { I18nProvider, loadInitialLanguage } from './locales/i18n';
import { keepFocus } from './ui/keepFocus';
import { leaveKeysToInputMethod } from './ui/leaveKeysToInputMethod';
import { undoByWords } from './ui/undoByWords';

keepFocus();
leaveKeysToInputMethod();
undoByWords();
const language = await loadInitialLanguage();
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <I18nProvider initial={language}>
      <AppRoot />
    </I18nProvider>
  </StrictMode>,
);
