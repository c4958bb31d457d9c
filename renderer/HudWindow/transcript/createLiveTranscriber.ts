/*
 * Streams microphone sound to a speech service over a WebSocket and gathers the words that come
 * back. Recording begins before the token is asked for, so early chunks wait in memory until
 * connect sends them; from then on takeChunk sends straight away. The functions share the state of
 * one closure, in which hasStopped is never taken back, so a stopped transcriber can't be started
 * afresh.
 */
import { getBridge } from '../../../bridge/page';
import type { LiveTranscriber } from '../recording/pendingLiveTranscriber';
import { finalTranscript, NOTHING_HEARD, runningText, takeMessage } from './transcriptResults';

const FORMAT = 'audio/webm;codecs=opus';
const CHUNK_MS = 250;
/** What is said until the service listens, up to 100 seconds. */
const MOST_WAITING_CHUNKS = 400;
const CLOSING_LIMIT_MS = 2000;
/** The service ends a connection on which nothing comes for 10 seconds. */
const KEEP_ALIVE_MS = 4000;

/** Null when the connection is refused. */
function openSocket(url: string, protocols: string[]): Promise<WebSocket | null> {
  // A promise settles once, so when a connection that had opened closes later, the second resolve
  // does nothing.
  return new Promise((resolve) => {
    const socket = new WebSocket(url, protocols);
    socket.onopen = () => resolve(socket);
    socket.onclose = () => resolve(null);
  });
}

const eventOf = (target: EventTarget, name: string) =>
  new Promise((resolve) => target.addEventListener(name, resolve, { once: true }));

/** Has the service write down what is said into the microphone. One transcriber serves one recording. */
export function createLiveTranscriber(): LiveTranscriber {
  const listeners = new Set<(text: string) => void>();
  let results = NOTHING_HEARD;
  let stream: MediaStream | null = null;
  let recorder: MediaRecorder | null = null;
  let socket: WebSocket | null = null;
  let waitingChunks: ArrayBuffer[] = [];
  let hasStopped = false;
  let isPaused = false;
  let keepingAlive: ReturnType<typeof setInterval> | undefined;

  function takeChunk(chunk: ArrayBuffer) {
    if (socket?.readyState === WebSocket.OPEN) socket.send(chunk);
    else if (waitingChunks.length < MOST_WAITING_CHUNKS) waitingChunks.push(chunk);
  }

  /** One after another: read all at once, a short one would overtake a long one. */
  let reading: Promise<void> = Promise.resolve();
  function record(source: MediaStream) {
    recorder = new MediaRecorder(source, { mimeType: FORMAT });
    recorder.ondataavailable = ({ data }) => {
      // The order is that of delivery, because each read begins only when the one before has been
      // handed to takeChunk. stop also awaits this chain.
      if (data.size > 0) reading = reading.then(async () => takeChunk(await data.arrayBuffer()));
    };
    recorder.start(CHUNK_MS);
    // pause may have been called while the microphone was still being opened, when there was no
    // recorder to pause.
    if (isPaused) recorder.pause();
  }

  function endPause() {
    isPaused = false;
    clearInterval(keepingAlive);
  }

  function hear({ data }: MessageEvent) {
    const next = takeMessage(results, data);
    // takeMessage returns the same object for a message without results, so listeners aren't
    // called for it.
    if (next === results) return;
    results = next;
    for (const listener of listeners) listener(runningText(results));
  }

  async function connect(url: string, token: string) {
    // Which of the two it takes depends on the kind of token that the service has given.
    for (const scheme of ['bearer', 'token']) {
      if (hasStopped) return;
      const opened = await openSocket(url, [scheme, token]);
      if (!opened) continue;
      // stop can come while the socket opens. It found no socket to end then, so this one has to
      // be closed here.
      if (hasStopped) {
        opened.close();
        return;
      }
      opened.onmessage = hear;
      // Nothing is awaited between sending the waiting chunks and setting socket, so no newer
      // chunk can slip in ahead of them or be left behind in the array.
      for (const chunk of waitingChunks) opened.send(chunk);
      waitingChunks = [];
      socket = opened;
      return;
    }
  }

  function releaseStream() {
    for (const track of stream?.getTracks() ?? []) track.stop();
    stream = null;
  }

  async function endSocket(open: WebSocket) {
    // Listens before asking, so that the close can't be missed. Results that arrive until then
    // still reach hear; after CLOSING_LIMIT_MS the wait ends anyway.
    const closed = eventOf(open, 'close');
    open.send(JSON.stringify({ type: 'CloseStream' }));
    await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, CLOSING_LIMIT_MS))]);
    open.close();
  }

  return {
    onUpdate(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    async start(microphoneDeviceId) {
      const isChosen = microphoneDeviceId && microphoneDeviceId !== 'default';
      stream = await navigator.mediaDevices.getUserMedia({
        audio: isChosen ? { deviceId: { exact: microphoneDeviceId } } : true,
      });
      // The microphone may be granted only after stop, which had no stream to release at that
      // time.
      if (hasStopped) {
        releaseStream();
        return;
      }
      record(stream);
      const reply = await getBridge().quillary.mintDeepgramToken();
      if (reply.ok) await connect(reply.value.wsUrl, reply.value.token);
    },
    pause() {
      if (isPaused || hasStopped) return;
      isPaused = true;
      if (recorder?.state === 'recording') recorder.pause();
      // A paused recorder delivers no chunks, so these messages keep the connection in use until
      // endPause clears the timer.
      keepingAlive = setInterval(() => {
        if (socket?.readyState === WebSocket.OPEN) {
          socket.send(JSON.stringify({ type: 'KeepAlive' }));
        }
      }, KEEP_ALIVE_MS);
    },
    resume() {
      endPause();
      if (recorder?.state === 'paused') recorder.resume();
    },
    async stop() {
      if (hasStopped) return finalTranscript(results);
      hasStopped = true;
      endPause();
      if (recorder && recorder.state !== 'inactive') {
        // The recorder delivers its last chunk before its stop event. Waiting for the event and
        // then for reading gets that chunk sent before CloseStream.
        const stopped = eventOf(recorder, 'stop');
        recorder.stop();
        await stopped;
        await reading;
      }
      if (socket?.readyState === WebSocket.OPEN) await endSocket(socket);
      releaseStream();
      return finalTranscript(results);
    },
  };
}
