/** The kinds of channel, and how a channel's name becomes the name of the bridge member. */

/** `undefined` when the rule gives it, `null` when pages have no member for the channel. */
type MemberName = string | null | undefined;

export interface Request<Args extends unknown[], Reply, Member extends MemberName> {
  kind: 'request';
  member: Member;
  /** Only for the compiler. */
  types?: { args: Args; reply: Reply };
}

interface OneWay<Args extends unknown[], Member extends MemberName> {
  kind: 'one-way';
  member: Member;
  types?: { args: Args };
}

interface Sync<Args extends unknown[], Reply, Member extends MemberName> {
  kind: 'sync';
  member: Member;
  types?: { args: Args; reply: Reply };
}

/** An event carries one payload, or none when `Payload` is `undefined`. */
export interface Event<Payload, Member extends MemberName> {
  kind: 'event';
  member: Member;
  types?: { payload: Payload };
}

export function request<Args extends unknown[], Reply>(): Request<Args, Reply, undefined> {
  return { kind: 'request', member: undefined };
}

export function oneWay<Args extends unknown[]>(): OneWay<Args, undefined> {
  return { kind: 'one-way', member: undefined };
}

export function sync<Args extends unknown[], Reply>(): Sync<Args, Reply, undefined> {
  return { kind: 'sync', member: undefined };
}

export function event<Payload = undefined>(): Event<Payload, undefined> {
  return { kind: 'event', member: undefined };
}

/** Names the bridge member of a channel whose name doesn't give it; `null` for no member. */
export function as<const Member extends string | null, Channel extends { member: undefined }>(
  member: Member,
  channel: Channel,
): Omit<Channel, 'member'> & { member: Member } {
  return { ...channel, member };
}

/** 'get-asset-base-path' becomes 'getAssetBasePath'. */
export type CamelCase<Name extends string> = Name extends `${infer Head}-${infer Tail}`
  ? `${Head}${Capitalize<CamelCase<Tail>>}`
  : Name;

export function camelCase(name: string): string {
  return name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
}
