/*
 * Keeps yes-or-no privacy choices in local storage, one entry for each mailbox and toggle, and
 * tells mounted components when one changes. Storage holds the truth; the window event merely
 * prompts hooks to read it again.
 */
import { EyeOff, Image, Receipt } from 'lucide-react'
import { useEffect, useState } from 'react'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { readBoolean } from '#lib/read.ts'
import { useMailAccounts } from '../records/accounts.ts'

/** Kept on this device, for each mailbox. */
export const privacyToggles = [
  { id: 'remoteImages', icon: Image, defaultValue: false },
  { id: 'readReceipts', icon: Receipt, defaultValue: false },
  { id: 'hideSnippets', icon: EyeOff, defaultValue: false },
] as const
export type PrivacyId = (typeof privacyToggles)[number]['id']

/**
 * Toggle readReceipts of account a1 is kept under postara_privacy_a1_readReceipts. A null account
 * gets a key of its own, with "null" in it.
 */
const keyOf = (accountId: string | null, id: PrivacyId) => `postara_privacy_${accountId}_${id}`
const event = 'postara:privacy-changed'

export const readPrivacy = (accountId: string | null, id: PrivacyId): boolean =>
  readBoolean(
    readStored(keyOf(accountId, id)),
    privacyToggles.find((each) => each.id === id)!.defaultValue,
  )

export function setPrivacy(accountId: string | null, id: PrivacyId, value: boolean): void {
  // Stored before the event goes out, because listeners read the value from storage and not from
  // the event's detail.
  writeStored(keyOf(accountId, id), value)
  window.dispatchEvent(new CustomEvent(event, { detail: { accountId, id, value } }))
}

/** What somebody chose for the mailbox that is shown; it follows a change at once. */
export function usePrivacy(id: PrivacyId): boolean {
  const { accountId } = useMailAccounts()
  // The count has no meaning; raising it forces a render, which reads storage afresh.
  const [, redraw] = useState(0)
  useEffect(() => {
    const follow = () => redraw((count) => count + 1)
    window.addEventListener(event, follow)
    return () => window.removeEventListener(event, follow)
  }, [])
  return readPrivacy(accountId, id)
}
