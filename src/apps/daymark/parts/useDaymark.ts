/*
 * Gathers who is reading, what they may do in the current workspace, and the name in their booking
 * link. `useBookingName` takes the user from `useDaymark` and looks the name up in the profile;
 * `bookingLink` makes a public address of it.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

/** Whose calendar is in front, and what the reader may do in the workspace. */
export function useDaymark() {
  // Workspace and user can each be absent, so callers must expect undefined ids.
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  return {
    workspaceId: currentWorkspace?.id,
    userId: user?.id,
    email: user?.email,
    canEdit: reaches(currentWorkspace?.role, 'editor'),
    isAdmin: reaches(currentWorkspace?.role, 'admin'),
  }
}

const bookingNameOf = (userId: string | undefined) =>
  tableQuery({
    key: ['booking-name', userId ?? null],
    tables: ['profiles'],
    enabled: Boolean(userId),
    // A missing profile and a profile without a name both end as null, because undefined already
    // means "not loaded".
    read: async (signal) =>
      dataOf(
        await supabase
          .from('profiles')
          .select('username')
          .eq('user_id', userId ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      )?.username ?? null,
  })

/** The name in the reader's booking link; null before they chose one. */
export function useBookingName() {
  const { userId } = useDaymark()
  return useQuery(bookingNameOf(userId)).data
}

/**
 * Each part is encoded, so a slash within it cannot begin another segment: "ann" and "intro call"
 * give /book/ann/intro%20call.
 */
export const bookingLink = (name: string, slug?: string): string =>
  publicLink(`/book/${encodeURIComponent(name)}${slug ? `/${encodeURIComponent(slug)}` : ''}`)
