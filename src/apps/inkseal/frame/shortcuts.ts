import type { AppKey } from '#core/frame/KeyList.tsx'

/** After "g", the next key leads to a place. */
export const goKeyMap: Readonly<Record<string, string>> = {
  d: 'dashboard',
  a: 'documents',
  t: 'templates',
  b: 'bulk',
  p: 'in-person',
  c: 'contacts',
  l: 'calendar',
  n: 'notifications',
  s: 'settings',
}

/** For the list that "?" shows. */
export const goKeys: readonly AppKey[] = [
  { label: 'Dashboard', keys: 'G then D' },
  { label: 'Agreements', keys: 'G then A' },
  { label: 'Templates', keys: 'G then T' },
  { label: 'Bulk Send', keys: 'G then B' },
  { label: 'In Person', keys: 'G then P' },
  { label: 'Contacts', keys: 'G then C' },
  { label: 'Calendar', keys: 'G then L' },
  { label: 'Notifications', keys: 'G then N' },
  { label: 'Settings', keys: 'G then S' },
]
