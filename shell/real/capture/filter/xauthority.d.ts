/** Reads the user's X authority file; a display without an entry gets an empty cookie. */
declare module 'x11/lib/auth.js' {
  export default function readCookie(
    displayNumber: string,
    host: string,
    socketFamily: string | undefined,
    callback: (error: Error | null, cookie?: { authName: string; authData: string }) => void,
  ): void;
}
