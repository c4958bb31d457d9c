import { AsyncLocalStorage } from 'node:async_hooks';
import type { AccountState } from '../../../bridge/records/cloud';
import {
  type AccountSession,
  createAccountSession,
  isNearExpiry,
  isSessionTooOld,
  type SignInCredentials,
} from './accountSession';
import { TokenRefreshError } from './refreshAccessToken';
import type { EncryptedSessionStore } from './sessionStore';

/** Without a refresh token, a token is used until this long before its end. */
const lastMinuteMs = 60_000;

/** A token that is still good is used again when a new one takes longer than this. */
const renewalPatienceMs = 5000;

interface Renewal {
  outcome: Promise<AccountSession | null>;
  /** Settles when it has taken too long already. */
  overdue: Promise<void>;
}

/** Keeps the one signed-in account, with a token that works. */
export class AccountSessionManager {
  readonly #store: Pick<EncryptedSessionStore, 'load' | 'save' | 'clear'>;
  readonly #refresh: (session: AccountSession) => Promise<AccountSession>;
  readonly #now: () => number;
  readonly #listeners = new Set<(state: AccountState) => void>();
  readonly #owner = new AsyncLocalStorage<string | null>();
  #session: AccountSession | null = null;
  #hasEnded = false;
  #loading: Promise<void> | null = null;
  /**
   * True after the user has signed in or out in this run: the stored session no longer counts then.
   */
  #hasChosen = false;
  #refreshing: Renewal | null = null;

  constructor(
    store: Pick<EncryptedSessionStore, 'load' | 'save' | 'clear'>,
    refresh: (session: AccountSession) => Promise<AccountSession>,
    now: () => number = Date.now,
  ) {
    this.#store = store;
    this.#refresh = refresh;
    this.#now = now;
  }

  /** Reads the stored session, the first time that anybody needs to know. */
  async initialize(): Promise<AccountState> {
    this.#loading ??= this.#load();
    await this.#loading;
    return this.account();
  }

  account(): AccountState {
    return {
      signedIn: this.#session !== null,
      userId: this.#session?.userId ?? null,
      ...(this.#hasEnded && { hasEnded: true }),
    };
  }

  /** Hears every sign-in and sign-out. */
  onChange(listener: (state: AccountState) => void): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /**
   * Does some work for the account that is signed in now. However long it takes and whoever signs in
   * meanwhile, no step of it is done in the name of another account.
   */
  async run<Value>(work: () => Value | Promise<Value>): Promise<Value> {
    const { userId } = await this.initialize();
    return this.#owner.run(userId, work);
  }

  /** Whose work is being done; null when it was begun without an account. */
  async owner(): Promise<string | null> {
    const owner = this.#owner.getStore();
    return owner === undefined ? (await this.initialize()).userId : owner;
  }

  async signIn(credentials: SignInCredentials): Promise<AccountState> {
    this.#hasEnded = false;
    const session = createAccountSession(credentials, this.#now());
    this.#replace(session);
    const isRemembered = await this.#persist(session);
    return { ...this.account(), isRemembered };
  }

  /**
   * The service doesn't take the session any more, and the user has to be told. A call that was on its
   * way when the user signed out is refused, too: its token is no longer the session's.
   */
  async endSession(refusedToken = this.#session?.authToken): Promise<void> {
    if (!this.#session || this.#session.authToken !== refusedToken) return;
    this.#hasEnded = true;
    await this.#forget();
  }

  async signOut(): Promise<void> {
    this.#hasEnded = false;
    await this.#forget();
  }

  async #forget(): Promise<void> {
    this.#replace(null);
    try {
      await this.#store.clear();
    } catch (error) {
      console.warn('[quillary] Could not remove the saved session:', error);
    }
  }

  /**
   * The session for a call that is made now; null when the account that it is made for isn't signed in
   * any more. A token that the service has refused is replaced, unless another call has done that
   * already.
   */
  async getValidSession(refusedToken?: string): Promise<AccountSession | null> {
    const session = await this.#findValidSession(refusedToken);
    const owner = this.#owner.getStore() ?? session?.userId;
    return session?.userId === owner ? session : null;
  }

  async #findValidSession(refusedToken?: string): Promise<AccountSession | null> {
    await this.initialize();
    const now = this.#now();
    const session = this.#session;
    if (!session) return null;
    const isUsable = session.refreshToken !== '' || session.tokenExpiry - now > lastMinuteMs;
    if (isSessionTooOld(session, now) || !isUsable) {
      await this.endSession();
      return null;
    }
    if (session.refreshToken === '') return session;
    if (session.authToken !== refusedToken && !isNearExpiry(session, now)) return session;
    // Several calls at the same time share one refresh.
    this.#refreshing ??= this.#renew(session);
    const { outcome, overdue } = this.#refreshing;
    const isGood = session.authToken !== refusedToken && session.tokenExpiry > now;
    return isGood ? Promise.race([outcome, overdue.then(() => this.#session)]) : outcome;
  }

  #renew(session: AccountSession): Renewal {
    let timer: NodeJS.Timeout | undefined;
    const overdue = new Promise<void>((resolve) => {
      timer = setTimeout(resolve, renewalPatienceMs);
    });
    const outcome = this.#runRefresh(session).finally(() => {
      clearTimeout(timer);
      if (this.#refreshing === renewal) this.#refreshing = null;
    });
    const renewal = { outcome, overdue };
    return renewal;
  }

  async #load(): Promise<void> {
    const stored = await this.#store.load();
    if (this.#hasChosen || !stored) return;
    this.#session = stored;
    if (isSessionTooOld(stored, this.#now())) await this.endSession();
  }

  async #runRefresh(session: AccountSession): Promise<AccountSession | null> {
    try {
      const refreshed = await this.#refresh(session);
      if (this.#session !== session) return this.#session;
      this.#session = refreshed;
      // A keyring may ask for a password first, and nobody has to wait for that.
      void this.#persist(refreshed);
      return refreshed;
    } catch (error) {
      if (this.#session !== session) return this.#session;
      if (error instanceof TokenRefreshError && error.permanent) {
        await this.endSession();
        return null;
      }
      return session.tokenExpiry <= this.#now() ? null : session;
    }
  }

  #replace(session: AccountSession | null): void {
    this.#hasChosen = true;
    this.#session = session;
    this.#refreshing = null;
    const state = this.account();
    for (const listener of [...this.#listeners]) listener(state);
  }

  async #persist(session: AccountSession): Promise<boolean> {
    try {
      return await this.#store.save(session);
    } catch (error) {
      console.warn('[quillary] Could not save the account session:', error);
      return false;
    }
  }
}
