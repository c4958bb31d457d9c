/*
 * Creates a project of any length in minutes, with the same content each time, for measuring how
 * the program copes with long recordings. ffmpeg makes the recording first, since the cursor file
 * is named after its path and the project refers to it. Blocks are then laid out at fixed steps,
 * normalized and written as a project. All files go into the folder that the caller passes.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CursorTelemetrySample } from '../../bridge/records/recording';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import { createProjectFile } from '../../renderer/project/projectFile';

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

/** One minute is encoded, and the film repeats it. */
function recordScreen(folder: string, minutes: number): string {
  const [minute, list, recording] = ['minute.mkv', 'minutes.txt', 'take.webm'].map((name) =>
    join(folder, name),
  ) as [string, string, string];
  const moving = "overlay=x='300+200*sin(t)':y='200+100*cos(t)'";
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'color=0xf4f4f7:s=1920x1080:r=30:d=60'],
    ...['-f', 'lavfi', '-i', 'testsrc2=s=960x540:r=30:d=60'],
    ...['-f', 'lavfi', '-i', 'aevalsrc=sin(1400*t)*abs(sin(t))*0.5:s=48000:d=60'],
    ...['-filter_complex', `[0]drawgrid=w=160:h=90:c=0xd0d0e0[page];[page][1]${moving}`],
    // A recorder's own bit rate and distance of key frames.
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-b:v', '4M', '-g', '100', '-bf', '0'],
    ...['-pix_fmt', 'yuv420p', '-c:a', 'libopus', minute],
  );
  // For 3 minutes the list names the same file three times, and the copy below joins them without
  // encoding again.
  writeFileSync(list, `file '${minute}'\n`.repeat(minutes));
  // The list holds full paths, which ffmpeg refuses without `-safe 0`. The format is named because
  // the ending .webm would choose a container that doesn't take H.264.
  ffmpeg('-f', 'concat', '-safe', '0', '-i', list, '-c', 'copy', '-f', 'matroska', recording);
  return recording;
}

/**
 * A recording of a screen and an edit of it, the same number of blocks for each minute of it: 2.5
 * clips, about 2 zooms, 1 annotation and 17 captions. Answers the project's file.
 */
export async function makeEdit(folder: string, minutes: number): Promise<string> {
  const recording = recordScreen(folder, minutes);
  const lengthMs = minutes * 60_000;
  // There are 30 samples a second up to an hour, which makes 108,000. Longer recordings keep that
  // number and spread it: at 120 minutes the samples lie about 67 ms apart.
  const samples = Array.from({ length: Math.min(minutes, 60) * 60 * 30 }, (_, index) => {
    const sample: CursorTelemetrySample = {
      timeMs: Math.round((index * 1000 * Math.max(1, minutes / 60)) / 30),
      cx: 0.5 + Math.sin(index / 40) / 3,
      cy: 0.5 + Math.cos(index / 60) / 3,
      cursorType: 'arrow',
      interactionType: index % 100 === 50 ? 'click' : 'move',
    };
    return sample;
  });
  await writeFile(`${recording}.cursor.json`, JSON.stringify({ version: 2, samples }));

  // Only whole steps count: one minute has 1 zoom and no annotation, ten minutes have 17 and 8.
  // Each block below ends within its own step, so blocks of a kind don't overlap and none passes
  // `lengthMs`.
  const every = <Region>(stepMs: number, create: (startMs: number, index: number) => Region) =>
    Array.from({ length: Math.floor(lengthMs / stepMs) }, (_, index) =>
      create(index * stepMs, index),
    );
  // Clips lie end to end in the edit while their sources lie 24 s apart: the second starts at 23 s
  // and shows the recording from 24 s.
  const edit = normalizeEditorState({
    // A second of the recording is cut out after each clip.
    clipRegions: every(24_000, (sourceStartMs, index) => ({
      id: `clip-${index + 1}`,
      startMs: index * 23_000,
      endMs: (index + 1) * 23_000,
      sourceStartMs,
    })),
    zoomRegions: every(34_500, (startMs, index) => ({
      id: `zoom-${index + 1}`,
      startMs: startMs + 4000,
      endMs: startMs + 12_000,
      depth: 3,
      focus: { cx: 0.4, cy: 0.6 },
    })),
    annotationRegions: every(69_000, (startMs, index) => ({
      id: `annotation-${index + 1}`,
      startMs: startMs + 5000,
      endMs: startMs + 15_000,
      type: 'text',
      content: 'Note',
    })),
    autoCaptions: every(3600, (startMs, index) => ({
      id: `caption-${index + 1}`,
      startMs,
      endMs: startMs + 3300,
      text: `What is said here, in the sentence ${index + 1}`,
    })),
    autoCaptionSettings: { enabled: true },
  });
  const project = join(folder, 'edit.quillary');
  await writeFile(project, JSON.stringify(createProjectFile(recording, edit)));
  return project;
}
