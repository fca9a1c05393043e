const feedStates = ['pending', 'connected', 'syncing', 'error', 'expired', 'disconnected'] as const
export type FeedState = (typeof feedStates)[number]

const words: Partial<Record<string, FeedState>> = {
  ok: 'connected',
  active: 'connected',
  ready: 'connected',
  sync: 'syncing',
  in_progress: 'syncing',
  running: 'syncing',
  failed: 'error',
  auth_error: 'error',
  reauth_required: 'expired',
  login_required: 'expired',
  needs_reauth: 'expired',
  removed: 'disconnected',
  deleted: 'disconnected',
}

/** How a connection stands, whatever its service calls that. */
export function normalizeFeedStatus(status: string | null | undefined): FeedState {
  const text = status?.trim().toLowerCase() ?? ''
  return feedStates.find((state) => state === text) ?? words[text] ?? 'pending'
}
