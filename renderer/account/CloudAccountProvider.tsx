import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { toast } from '../ui/toasts';
import {
  type CloudAccount,
  type CloudAccountState,
  createCloudAccount,
} from './createCloudAccount';

const CloudAccountContext = createContext<CloudAccount | null>(null);

/** The main process tells it in the page's address. */
const hasCloudService = () => new URLSearchParams(window.location.search).has('cloudService');

/** Gives a window's parts the account that all of them share. */
export function CloudAccountProvider({ children }: { children: ReactNode }) {
  const [account] = useState(() => createCloudAccount(toast, hasCloudService()));
  useEffect(() => account.connect(), [account]);
  return <CloudAccountContext value={account}>{children}</CloudAccountContext>;
}

export function useCloudAccount(): CloudAccount {
  const account = useContext(CloudAccountContext);
  if (!account) throw new Error('The account is used outside <CloudAccountProvider>');
  return account;
}

/** Redraws the component when what it selects has changed. */
export function useCloudAccountState<Value>(select: (state: CloudAccountState) => Value): Value {
  return useStore(useCloudAccount().state, select);
}
