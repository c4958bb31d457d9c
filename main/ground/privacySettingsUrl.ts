const panes: Record<string, string> = {
  screen: 'Privacy_ScreenCapture',
  microphone: 'Privacy_Microphone',
};

/** The macOS settings pane where a permission is granted. */
export function privacySettingsUrl(kind: string): string {
  const pane = Object.hasOwn(panes, kind) ? panes[kind] : 'Privacy_Accessibility';
  return `x-apple.systempreferences:com.apple.preference.security?${pane}`;
}
