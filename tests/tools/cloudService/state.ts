import { randomUUID } from 'node:crypto';
import type {
  InstructionArticle,
  InstructionsDocument,
} from '../../../bridge/records/cloudDocuments';

interface ServiceSession {
  id: string;
  /** Nobody else may use it; without an owner, everybody. */
  ownerId?: string;
  name: string;
  createdAt: string;
  /** The uploaded file, once it is here. */
  file: string | null;
  instructions: InstructionsDocument | null;
  article: InstructionArticle | null;
}

export class ServiceFailure extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details: Record<string, unknown> = {},
  ) {
    super(message);
  }
}

const toPart = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url');

/**
 * Everything that the service knows. One account at a time can sign in, which is called "Demo account";
 * with another `userId` it is another one.
 */
export class CloudServiceState {
  userId: string = randomUUID();
  readonly sessions = new Map<string, ServiceSession>();
  readonly playlists: Record<string, unknown>[] = [];
  readonly entries: Record<string, unknown>[] = [];
  credits = 1000;
  tokenLifetimeMs = 24 * 60 * 60 * 1000;
  /** What the service takes now. */
  accessToken = '';
  refreshToken = '';

  issueToken(): string {
    const claims = {
      exp: Math.floor((Date.now() + this.tokenLifetimeMs) / 1000),
      fullname: 'Demo account',
      email: 'demo@quillary.example',
      jti: randomUUID(),
    };
    this.accessToken = `${toPart({ alg: 'none' })}.${toPart(claims)}.unsigned`;
    return this.accessToken;
  }

  /** What a sign-in hands to the program. */
  signIn() {
    this.refreshToken = randomUUID();
    return {
      auth_token: this.issueToken(),
      refresh_token: this.refreshToken,
      user_id: this.userId,
    };
  }

  refresh(token: string, userId: string) {
    if (token !== this.refreshToken || userId !== this.userId) {
      return { status: 'invalid refresh token' };
    }
    this.refreshToken = randomUUID();
    return {
      status: 'success',
      id: this.userId,
      auth_token: this.issueToken(),
      refresh_token: this.refreshToken,
    };
  }

  spend(credits: number): void {
    if (credits > this.credits) {
      throw new ServiceFailure(402, 'CREDIT_INSUFFICIENT', 'Not enough credits', {
        required: credits,
        available: this.credits,
      });
    }
    this.credits -= credits;
  }

  session(id: string): ServiceSession {
    const session = this.sessions.get(id);
    if (!session) throw new ServiceFailure(404, 'NOT_FOUND', 'No such recording');
    return session;
  }

  script(id: string): InstructionsDocument {
    const { instructions } = this.session(id);
    if (!instructions) throw new ServiceFailure(404, 'NOT_FOUND', 'No script yet');
    return instructions;
  }
}
