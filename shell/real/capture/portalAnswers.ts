import { setTimeout as sleep } from 'node:timers/promises';
import type { Environment } from '../../index';
import { openSessionBus } from '../services/sessionBus';

const answers = {
  type: 'signal',
  interface: 'org.freedesktop.portal.Request',
  member: 'Response',
} as const;

const refused = 1;

/** The bus tells us of an answer at the same time as the browser, which may be faster. */
const delayMs = 100;

export interface PortalAnswers {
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
  bus?.connection.on('message', ({ interface: name, member, body }) => {
    if (name === answers.interface && member === answers.member) last = Number(body?.[0]);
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
    async isRefusal() {
      await sleep(delayMs);
      return !isFollowing || last === refused;
    },
    async close() {
      await bus?.close();
    },
  };
}
