import { readdirSync, readFileSync, readlinkSync, realpathSync } from 'node:fs';
import { join, resolve } from 'node:path';

/** Every instance listens on a socket with such a name, so that a second start finds it. */
const instanceSocket = /\/quillary-[\da-f]{32}\b/;

function listInstanceSockets() {
  const sockets = readFileSync('/proc/net/unix', 'utf8').split('\n');
  const inodes = sockets
    .filter((line) => instanceSocket.test(line))
    .map((line) => line.trim().split(/\s+/)[6]);
  return new Set(inodes.map((inode) => `socket:[${inode}]`));
}

function runsScript(pid, scripts) {
  const folder = readlinkSync(`/proc/${pid}/cwd`);
  const [, ...args] = readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
  const script = args.find((arg) => /\.m?js$/.test(arg));
  return script !== undefined && scripts.includes(realpathSync(resolve(folder, script)));
}

function listOpenFiles(pid) {
  const folder = `/proc/${pid}/fd`;
  return readdirSync(folder).flatMap((file) => {
    try {
      return readlinkSync(join(folder, file));
    } catch {
      // It was closed a moment ago.
      return [];
    }
  });
}

/**
 * The id of a process in which Quillary runs from this folder, whatever home it has; else null. One
 * that runs from another folder doesn't mind what happens in this one.
 */
export function findRunningProgram(root) {
  const scripts = ['scripts/start.mjs', 'build/main.js'].map((name) => join(root, name));
  let sockets;
  try {
    sockets = listInstanceSockets();
  } catch {
    // Only Linux tells of its processes in this way.
    return null;
  }
  if (sockets.size === 0) return null;
  const isProgram = (pid) => {
    try {
      return runsScript(pid, scripts) && listOpenFiles(pid).some((file) => sockets.has(file));
    } catch {
      // It has just ended, or belongs to somebody else.
      return false;
    }
  };
  return readdirSync('/proc').find((name) => /^\d+$/.test(name) && isProgram(name)) ?? null;
}
