/*
 * Opens a microphone while enabled and turns its signal into a level that React state holds. The
 * effect asks for the stream, measure samples it on each animation frame through an analyser, and
 * levelOf reduces the samples to one number. The variable end always holds the teardown that fits
 * how far the start has come.
 */
import { useEffect, useState } from 'react';

/** Loudness from 0 to 100; half of the greatest mean already counts as full. */
function levelOf(magnitudes: Uint8Array): number {
  // The initial 0 makes this a plain number sum, so squares aren't forced into bytes. If every
  // magnitude is 51, the root mean square is 51 and the level 51 / 255 * 200 = 40.
  const squares = magnitudes.reduce((sum, magnitude) => sum + magnitude ** 2, 0);
  const rootMeanSquare = Math.sqrt(squares / magnitudes.length);
  return Math.min(100, (rootMeanSquare / 255) * 200);
}

/** Reports the level on every frame; what it returns ends the measurement. */
function measure(
  stream: MediaStream,
  smoothingFactor: number,
  report: (level: number) => void,
): () => void {
  const audio = new AudioContext();
  if (audio.state === 'suspended') void audio.resume();
  const analyser = audio.createAnalyser();
  analyser.fftSize = 256;
  analyser.smoothingTimeConstant = smoothingFactor;
  audio.createMediaStreamSource(stream).connect(analyser);
  // One buffer of 128 bins, half of fftSize, is refilled on every frame.
  const magnitudes = new Uint8Array(analyser.frequencyBinCount);
  let frame = requestAnimationFrame(function read() {
    analyser.getByteFrequencyData(magnitudes);
    report(levelOf(magnitudes));
    frame = requestAnimationFrame(read);
  });
  return () => {
    cancelAnimationFrame(frame);
    void audio.close();
  };
}

const stop = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

interface MicrophoneLevelOptions {
  enabled: boolean;
  /** The default device when missing. */
  deviceId?: string;
  smoothingFactor?: number;
}

export function useMicrophoneLevel({
  enabled,
  deviceId,
  smoothingFactor = 0.8,
}: MicrophoneLevelOptions): { level: number } {
  const [level, setLevel] = useState(0);

  useEffect(() => {
    if (!enabled) return;
    let hasEnded = false;
    let end = () => {};
    const start = async () => {
      const stream = await navigator.mediaDevices.getUserMedia({
        audio: deviceId ? { deviceId: { exact: deviceId } } : true,
      });
      // The cleanup may have run while the request was pending, when end still did nothing, so the
      // late stream is stopped here.
      if (hasEnded) return stop(stream);
      // Set before measuring, so that the catch below can release the microphone if measure
      // throws.
      end = () => stop(stream);
      const endMeasurement = measure(stream, smoothingFactor, setLevel);
      end = () => {
        endMeasurement();
        stop(stream);
      };
    };
    start().catch(() => {
      end();
      end = () => {};
      setLevel(0);
    });
    return () => {
      hasEnded = true;
      end();
      setLevel(0);
    };
  }, [enabled, deviceId, smoothingFactor]);

  return { level };
}
