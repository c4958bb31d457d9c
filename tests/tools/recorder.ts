import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { desktopWindows, eventually, type Program } from './program';

/** A control that shows only a picture. */
export const button = (bar: Page, name: string) => bar.getByRole('button', { name, exact: true });

export const press = (bar: Page, name: string) => button(bar, name).click();

/** Opens a menu of the launch bar and presses what is in it. */
export async function choose(bar: Page, menu: string, ...entries: string[]) {
  await bar.getByRole('button', { name: new RegExp(`^${menu}`) }).click();
  for (const entry of entries) {
    const name = bar.getByText(entry, { exact: true });
    await bar.getByRole('button').filter({ has: name }).click();
  }
}

export async function record(bar: Page) {
  await press(bar, 'Record');
  await button(bar, 'Pause').waitFor();
}

export const recordingsFolder = ({ home }: Program) => join(home, '.config/Quillary/recordings');

export const recordedFiles = (program: Program) =>
  readdirSync(recordingsFolder(program)).filter((name) => name.startsWith('recording-'));

export const readJson = (program: Program, name: string) =>
  JSON.parse(readFileSync(join(recordingsFolder(program), name), 'utf8'));

/** Waits until the editor has opened and the launch bar is closed. */
export async function handedOver() {
  const isEditor = ({ title }: { title: string }) => title === 'Quillary Editor';
  await eventually('the editor', () => desktopWindows().find(isEditor));
  await eventually('the end of the launch bar', () => desktopWindows().length === 1);
}
