import { as, type CamelCase, event, oneWay, request, sync } from './channelTypes';
import type { IpcResult } from './records/ipcResult';
import type {
  ActiveCountdownReply,
  AppSettingReply,
  BrowserMicrophoneProfileConfig,
  CountdownDelayReply,
  CountdownResult,
  RecordingPreferences,
  RecordingPreferencesReply,
} from './records/settings';

/**
 * Every named channel between the pages and the main process, once: its kind, what travels on it
 * and, where the rule (lower camel case of the name) doesn't give it, the name of its bridge member.
 * Both ends take their types from here.
 */
export const channels = {
  // Launch-bar window
  'hud-overlay-set-ignore-mouse': oneWay<[ignore: boolean]>(),
  'hud-overlay-set-source-selection-active': oneWay<[active: boolean]>(),
  'hud-overlay-drag': oneWay<[phase: 'start' | 'move' | 'end', screenX: number, screenY: number]>(),
  'hud-overlay-hide': oneWay<[]>(),
  'hud-overlay-close': oneWay<[]>(),
  'hud-overlay-renderer-ready': oneWay<[]>(),
  'hud-overlay-set-webcam-preview-visible': oneWay<[visible: boolean]>(),
  'hud-overlay-shown': event(),
  'get-hud-overlay-capture-protection': request<[], { success: true; enabled: boolean }>(),
  'get-hud-overlay-mouse-passthrough-supported': request<
    [],
    { success: true; supported: boolean }
  >(),
  'set-hud-overlay-capture-protection': request<
    [enabled: boolean],
    { success: true; enabled: boolean }
  >(),

  // Application, settings and countdown
  'app:getVersion': as('getAppVersion', request<[], string>()),
  'get-platform': request<[], NodeJS.Platform>(),
  'hide-cursor': as('hideOsCursor', request<[], { success: boolean }>()),
  'get-shortcuts': request<[], unknown>(),
  'save-shortcuts': request<[shortcuts: unknown], IpcResult>(),
  'get-recording-preferences': request<[], RecordingPreferencesReply>(),
  'set-recording-preferences': request<[patch: Partial<RecordingPreferences>], IpcResult>(),
  'get-recording-audio-lab-config': request<[], BrowserMicrophoneProfileConfig>(),
  'get-countdown-delay': request<[], CountdownDelayReply>(),
  'set-countdown-delay': request<[seconds: number], IpcResult>(),
  'start-countdown': request<[seconds: number], CountdownResult>(),
  'cancel-countdown': request<[], { success: true }>(),
  'get-active-countdown': request<[], ActiveCountdownReply>(),
  'countdown-tick': event<number>(),
  'app-settings:get': as('getAppSetting', sync<[key: string], AppSettingReply>()),
  'app-settings:set': as(
    'setAppSetting',
    sync<[key: string, value: unknown], { success: boolean }>(),
  ),
} as const;

type Channels = typeof channels;
type ChannelOf<Kind> = {
  [C in keyof Channels]: Channels[C] extends { kind: Kind } ? C : never;
}[keyof Channels];

export type RequestChannel = ChannelOf<'request'>;
export type OneWayChannel = ChannelOf<'one-way'>;
export type SyncChannel = ChannelOf<'sync'>;
export type EventChannel = ChannelOf<'event'>;

type TypesOf<C extends keyof Channels> = NonNullable<Channels[C]['types']>;

export type RequestArgs<C extends RequestChannel> = TypesOf<C>['args'];
export type RequestReply<C extends RequestChannel> = TypesOf<C>['reply'];
export type OneWayArgs<C extends OneWayChannel> = TypesOf<C>['args'];
export type SyncArgs<C extends SyncChannel> = TypesOf<C>['args'];
export type SyncReply<C extends SyncChannel> = TypesOf<C>['reply'];
export type EventPayload<C extends EventChannel> = [TypesOf<C>['payload']] extends [undefined]
  ? []
  : [payload: TypesOf<C>['payload']];

/** The bridge member that wraps a channel. */
export type MemberOf<C extends keyof Channels & string> = Channels[C] extends {
  member: infer Member extends string;
}
  ? Member
  : C extends EventChannel
    ? `on${Capitalize<CamelCase<C>>}`
    : CamelCase<C>;
