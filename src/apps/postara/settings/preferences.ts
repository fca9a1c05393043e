/*
 * Reads one person's mail preferences out of their stored settings, fills the gaps with defaults,
 * and writes changes back under the 'postara' key. Reading checks field by field, so the type of
 * the preferences is derived from the reader and can't drift from it.
 */
import { useQuery } from '@tanstack/react-query'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import type { Json } from '#lib/database.generated.ts'
import { readBoolean, readNumber, readObject, readOneOf, readText } from '#lib/read.ts'

export const undoDelays = [5, 10, 20, 30]
/**
 * Each tuple is both the list readOneOf checks against and, through as const, the source of the
 * field's type.
 */
export const defaultReplies = ['reply', 'reply_all'] as const
export const tonePreferences = ['professional', 'friendly', 'concise'] as const

/** What somebody has set for their mail, on every device. */
const readPreferences = (stored: unknown) => {
  const held = readObject(stored)
  return {
    undoDelay: readNumber(held.undoDelay, 5),
    defaultReply: readOneOf(held.defaultReply, defaultReplies, 'reply'),
    desktopNotifications: readBoolean(held.desktopNotifications, true),
    soundEnabled: readBoolean(held.soundEnabled, true),
    quietHoursEnabled: readBoolean(held.quietHoursEnabled, false),
    quietHoursStart: readText(held.quietHoursStart, '22:00'),
    quietHoursEnd: readText(held.quietHoursEnd, '07:00'),
    smartRepliesEnabled: readBoolean(held.smartRepliesEnabled, true),
    smartComposeEnabled: readBoolean(held.smartComposeEnabled, false),
    tonePreference: readOneOf(held.tonePreference, tonePreferences, 'professional'),
  }
}
export type MailPreferences = ReturnType<typeof readPreferences>

export function useMailPreferences() {
  const { user } = useAuth()
  const { data } = useQuery(preferencesOf(user?.id))
  const preferences = readPreferences(data?.postara)
  // Writes the full set with the change laid over it, so the defaults in effect are stored along
  // with it. Without a signed-in user it does nothing.
  const setPreferences = async (change: Partial<MailPreferences>) => {
    if (user) await setPreference(user.id, 'postara', { ...preferences, ...change } as Json)
  }
  return { preferences, setPreferences }
}
