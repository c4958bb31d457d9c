import { setTimeout as sleep } from 'node:timers/promises';
import type { Environment, Rect } from '../../index';
import { openSessionBus } from '../services/sessionBus';

const answers = {
  type: 'signal',
  interface: 'org.freedesktop.portal.Request',
  member: 'Response',
} as const;

const refused = 1;

/** The bus tells us of an answer at the same time as the browser, which may be faster. */
const delayMs = 100;

const chosenWindow = 2;

/** What a portal tells of a picture that it sends, as far as it does. */
interface SentStream {
  source_type?: number;
  position?: [x: number, y: number];
  size?: [width: number, height: number];
}

type Results = { streams?: [node: number, stream: SentStream][] } | undefined;

/** What the user has chosen; a place is that of a screen. */
export type PortalChoice = 'window' | Rect | null;

function readChoice(results: Results): PortalChoice {
  const { source_type: type, position, size } = results?.streams?.[0]?.[1] ?? {};
  if (type === chosenWindow) return 'window';
  return position && size
    ? { x: position[0], y: position[1], width: size[0], height: size[1] }
    : null;
}

export interface PortalAnswers {
  /** Null when nobody can tell. */
  choice(): PortalChoice;
  /** Whether the user didn't want to be recorded; also when nobody can tell. */
  isRefusal(): Promise<boolean>;
  close(): Promise<void>;
}

/**
 * The browser gets no picture when the user refuses, and none when the portal fails. It doesn't say
 * which of the two has happened, so the portal's answers to it are read here, too.
 */
export async function followPortalAnswers(env: Environment): Promise<PortalAnswers> {
  const bus = await openSessionBus(env);
  let last: number | null = null;
  let choice: PortalChoice = null;
  bus?.connection.on('message', ({ interface: name, member, body }) => {
    if (name !== answers.interface || member !== answers.member) return;
    last = Number(body?.[0]);
    choice = readChoice(body?.[1] as Results) ?? choice;
  });
  const rule = Object.entries(answers).map(([key, value]) => `${key}='${value}'`);
  const isFollowing = await bus
    ?.invoke({
      destination: 'org.freedesktop.DBus',
      path: '/org/freedesktop/DBus',
      interface: 'org.freedesktop.DBus.Monitoring',
      member: 'BecomeMonitor',
      signature: 'asu',
      body: [[rule.join(',')], 0],
    })
    .then(
      () => true,
      () => false,
    );
  return {
    choice: () => choice,
    async isRefusal() {
      await sleep(delayMs);
      return !isFollowing || last === refused;
    },
    async close() {
      await bus?.close();
    },
  };
}
