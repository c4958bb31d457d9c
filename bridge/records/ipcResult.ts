/**
 * The reply of most local operations. `message` is for the user, `error` is the technical text;
 * `canceled` tells that the user dismissed a file or save dialog.
 */
export type IpcResult<Fields extends object = object> =
  | ({ success: true; message?: string; error?: undefined; canceled?: false } & Fields)
  | ({ success: false; message?: string; error?: string; canceled?: boolean } & Partial<Fields>);
