/*
 * Builds the cloud client for a test on top of a service started for that test, with a fake shell,
 * one user data folder and a clock that the test can move. A test calls start for an account and
 * its API client, signs in with what credentials gives, and passes the connection to openServices.
 * Whatever start and openServices build shares the same folder, clock and logged fetch.
 */
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { createFakeShell } from '../../shell/fake';
import { startCloudService } from '../../tests/tools/cloudService';
import { createJsonFileStore } from '../ground/jsonFileStore';
import { resolveCloudEndpoints } from '../settings/cloudEndpoints';
import { AccountSessionManager } from './account/AccountSessionManager';
import { refreshAccessToken } from './account/refreshAccessToken';
import { EncryptedSessionStore } from './account/sessionStore';
import { NetworkLog } from './networkLog';
import { CloudApiClient } from './service/CloudApiClient';
import type { ServiceConnection } from './service/connection';
import { createCloudServices } from './service/createCloudServices';
import { createPayOnce } from './service/payOnce';

/** The client of a service that runs for one test; nobody is signed in yet. */
export async function connectToTestService() {
  const service = await startCloudService();
  onTestFinished(service.stop);
  const shell = createFakeShell();
  const userData = shell.app.getFolder('userData');
  const log = NetworkLog.inDirectory(userData);
  onTestFinished(() => log.flushed());
  const request = log.wrapFetch(fetch);
  // The service's env takes the place of the shell's, which leads the endpoints to the test
  // service.
  const endpoints = resolveCloudEndpoints({ ...shell, env: service.env });
  // An object, read anew through clock.now at each use, so that moving it also reaches accounts
  // and services that already exist.
  const clock = { now: Date.now() };

  /** A start of the program: what it remembers is on the disk. */
  function start() {
    const account = new AccountSessionManager(
      EncryptedSessionStore.inDirectory(userData, shell.secrets),
      (session) => refreshAccessToken(session, endpoints.hasuraUrl, request, clock.now),
      () => clock.now,
    );
    const api = new CloudApiClient(endpoints.apiUrl, account, request);
    return { account, api, endpoints, fetch: request };
  }

  function openServices(connection: ServiceConnection) {
    // Lies in the shared folder, so services opened after another start read the same orders file.
    const orders = createJsonFileStore(join(userData, 'quillary-orders.json'));
    // The owner is asked for when needed, since nobody may be signed in yet when the services are
    // opened.
    const payOnce = createPayOnce(orders, () => connection.account.owner());
    return createCloudServices(connection, payOnce, () => clock.now);
  }
  // Signs in at the service alone and renames its fields to those of the account's credentials;
  // the account knows nothing of it until a test hands them over.
  function credentials() {
    const { auth_token, refresh_token, user_id } = service.state.signIn();
    return { authToken: auth_token, refreshToken: refresh_token, userId: user_id };
  }

  return { service, shell, userData, log, clock, start, openServices, credentials };
}
