import type { ShellPointer, Unsubscribe } from '../../index';
import { X11Connection } from './connection';

interface RecordExtension {
  majorOpcode: number;
  CreateContext(
    id: number,
    elementHeader: number,
    clients: number[],
    ranges: { deviceEvents: { first: number; last: number } }[],
  ): void;
  FreeContext(id: number): void;
}

const everyClient = 3;
const enableContext = 5;

const buttonPress = 4;
const buttonRelease = 5;
const motion = 6;
const eventLength = 32;
/** Of a reply without its first 8 bytes. */
const headLength = 24;

/** X11 counts the middle button before the right one. */
const buttonNumbers: Record<number, number> = { 1: 1, 2: 3, 3: 2, 8: 4, 9: 5 };

type MouseListeners = Parameters<ShellPointer['watchMouse']>[0];

function tell(event: Buffer, { onButton, onMove }: MouseListeners): void {
  const position = { x: event.readInt16LE(20), y: event.readInt16LE(22) };
  const type = event[0]!;
  if (type === motion) onMove?.(position);
  const button = buttonNumbers[event[1]!];
  // A turned wheel counts as buttons of its own.
  if (!button) return;
  if (type === buttonPress) onButton({ type: 'down', button, position });
  if (type === buttonRelease) onButton({ type: 'up', button, position });
}

/** Answers how to stop. */
async function record(
  x11: X11Connection,
  display: string,
  onEvent: (event: Buffer) => void,
): Promise<() => void> {
  const extension = await x11.extension<RecordExtension>('record');
  if (!extension) throw new Error('The X server has no RECORD extension');
  const events = await X11Connection.open(display);
  const context = x11.newId();
  const deviceEvents = { first: buttonPress, last: motion };
  extension.CreateContext(context, 0, [everyClient], [{ deviceEvents }]);
  await x11.drawn();
  const request = Buffer.from([extension.majorOpcode, enableContext, 2, 0, 0, 0, 0, 0]);
  request.writeUInt32LE(context, 4);
  events.followRaw(request, (body) => {
    for (let at = headLength; at < body.length; at += eventLength) {
      onEvent(body.subarray(at, at + eventLength));
    }
  });
  return () => {
    // Until then the server reads nothing from the other connection, not even its end.
    extension.FreeContext(context);
    events.close();
  };
}

/**
 * Tells of the mouse wherever it is. The server is asked for nothing else: libraries for this also want to
 * know the keyboard, for which it starts a program, and the whole desktop stands still until that has ended.
 */
export function watchMouse(
  x11: X11Connection,
  display: string,
  listeners: MouseListeners,
): Unsubscribe {
  let isWatching = true;
  const recording = record(x11, display, (event) => {
    if (isWatching) tell(event, listeners);
  });
  recording.catch((error: Error) => listeners.onError?.(error));
  return () => {
    isWatching = false;
    // Its failure has been told.
    recording.then((stop) => stop()).catch(() => {});
  };
}
