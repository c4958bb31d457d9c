/*
 * Reads the signed-in user's wallet and profile. The wallet is one REST call whose fields are read
 * one by one, so a missing amount becomes 0 and a missing text null. The profile joins claims from
 * the session's token with a company name from the database.
 */
import type { AccountProfile, Wallet } from '../../../bridge/records/cloud';
import { decodeJwtPayload } from '../account/accountSession';
import { QuillaryApiError } from '../errors';
import { requireSession } from './CloudApiClient';
import {
  count,
  member,
  optionalText,
  queryGraphql,
  rowsOf,
  type ServiceConnection,
} from './connection';

const checkCompany = `query CheckCompany($id: uuid!) {
  tessarine_client(where: { id: { _eq: $id } }) { company_name }
}`;

const longestName = 200;
const longestEmail = 320;

export function profileFromTokenClaims(
  claims: Record<string, unknown> | null,
): Pick<AccountProfile, 'name' | 'email'> {
  // The first claim with visible text wins: `{ fullname: ' ', name: 'Demo' }` gives `Demo`.
  const name = ['fullname', 'name', 'username']
    .map((claim) => optionalText(claims?.[claim]))
    .find((text) => text !== null);
  // A missing email becomes an empty text, which fails the pattern below and ends as null.
  const email = optionalText(claims?.email)?.trim() ?? '';
  return {
    name: name?.trim().slice(0, longestName) ?? null,
    email: /^[^\s@]+@[^\s@]+$/.test(email) ? email.slice(0, longestEmail) : null,
  };
}

export function createAccountCalls(connection: ServiceConnection) {
  async function readCompanyName(userId: string): Promise<string | null> {
    try {
      const data = await queryGraphql(connection, checkCompany, { id: userId });
      // Without a matching row, `[0]` is undefined and the name comes out as null.
      const name = member(rowsOf(data, 'tessarine_client')[0], 'company_name');
      return optionalText(name)?.slice(0, longestName) ?? null;
    } catch (error) {
      // A refused session concerns the whole profile, so it must not pass for a missing company
      // name.
      if (error instanceof QuillaryApiError && error.code === 'UNAUTHORIZED') throw error;
      // The rest of the profile is worth showing.
      return null;
    }
  }

  return {
    async wallet(): Promise<Wallet> {
      const reply = await connection.api.request('/api/billing/wallet');
      return {
        subscriptionBalance: count(member(reply, 'subscription_balance')),
        topupBalance: count(member(reply, 'topup_balance')),
        totalAvailable: count(member(reply, 'total_available')),
        planName: optionalText(member(reply, 'plan_name')),
        creditsResetAt: optionalText(member(reply, 'credits_reset_at')),
      };
    },
    async getProfile(): Promise<AccountProfile> {
      const session = await requireSession(connection.account);
      return {
        userId: session.userId,
        ...profileFromTokenClaims(decodeJwtPayload(session.authToken)),
        companyName: await readCompanyName(session.userId),
      };
    },
  };
}
