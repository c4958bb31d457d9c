/*
 * Builds an instructions document from typed text: one clip over the whole uploaded video, and one
 * narration over the same span that holds the paragraphs with their times. The clip's id, the span
 * and the size are made once and spread into the places that need them, so that these agree.
 */
import type { InstructionsDocument } from '../../../bridge/records/cloudDocuments';
import type { Size } from '../../export/types';
import { splitScriptParagraphs, timeScriptParagraphs } from './scriptText';

const SHORTEST_SECONDS = 0.1;

/**
 * The whole document that the service would have written, had it heard somebody speak. It takes
 * nothing less.
 */
export function buildManualInstructions({
  sessionId,
  videoUrl: url,
  durationSeconds,
  size: { width, height },
  text,
  voiceId,
}: {
  sessionId: string;
  /** The uploaded video. */
  videoUrl: string;
  durationSeconds: number;
  size: Size;
  text: string;
  voiceId: string;
}): InstructionsDocument {
  // Keeps the span from being empty: 0 becomes 0.1, while 12.5 stays as it is.
  const duration = Math.max(SHORTEST_SECONDS, durationSeconds);
  // Taken once, so both times in the document are equal.
  const now = new Date().toISOString();
  // A whole number from 1000 to 9999: a random 0 gives 1000, and 0.5 gives 5500. Display element,
  // narration and timeline clip share it, so it must be drawn only once.
  const clip = { clipId: 1000 + Math.floor(9000 * Math.random()), clipName: 'video' };
  const clipSpan = { clipStart: 0, clipEnd: duration };
  const recordingSize = { recordingHeight: height, recordingWidth: width };
  // The format further down is the ending of the url without its query: video.mp4?x=1 gives mp4.
  return {
    language: 'en',
    originalLanguage: 'en',
    uploadSource: 'user-video',
    audioFile: null,
    backgroundMusic: [],
    displayElements: [{ ...clip, ...clipSpan, effects: [], elements: [] }],
    frame: recordingSize,
    lastModified: now,
    processedAt: now,
    narrations: [
      {
        ...clip,
        ...clipSpan,
        audioVersion: 1,
        generatedAudioUrl: null,
        rawAudioUrl: null,
        scriptStatus: 'edited',
        voiceId,
        narrations: timeScriptParagraphs(splitScriptParagraphs(text), duration),
      },
    ],
    sessionId,
    timeline: {
      aspectRatio: 'original',
      screen: `${width}:${height}`,
      videoDuration: duration,
      clips: [
        {
          clipId: clip.clipId,
          name: 'video',
          cliptype: 'mainvideo',
          start: 0,
          end: duration,
          splitted: false,
          url,
          backgroundColor: '#ffffff',
          backgroundPattern: { color: '#fdfafa', patternId: 'solid' },
          backgroundType: 'svg',
          backgroundUrl: null,
          media: [
            {
              type: 'video',
              url,
              previewUrl: url,
              ...recordingSize,
              position: { x: 50, y: 50 },
              scale: 100,
              border: [],
              borderRadius: 0,
              shadow: 0,
              sourceStart: 0,
              sourceEnd: duration,
              format: url.split('?', 1)[0]!.split('.').at(-1),
            },
          ],
        },
      ],
    },
    transitions: [],
    videoDuration: duration,
  };
}
