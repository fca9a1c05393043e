/*
 * Subscribes to new rows in `dealwright_email_events` whose `sent_by` is the user. Each one
 * refreshes the table of sends, and shows a toast if `news` has words for its type.
 */
import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { refreshTables } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'

const news: Record<string, { title: string; description: string } | undefined> = {
  open: { title: 'Email opened', description: 'A recipient just opened your email' },
  click: { title: 'Link clicked', description: 'A recipient clicked a link in your email' },
  reply: { title: 'Email reply received', description: 'A recipient replied to your email' },
}

/** Tells people what becomes of the mails that they wrote themselves. */
export function useMailNews(userId: string) {
  useEffect(() => {
    // Without a user id the filter would have nothing to match, so no channel is opened.
    if (!userId) return
    const live = supabase
      .channel('dealwright-email-events-rt')
      .on<{ event_type: string }>(
        'postgres_changes',
        {
          event: 'INSERT',
          schema: 'public',
          table: 'dealwright_email_events',
          filter: `sent_by=eq.${userId}`,
        },
        ({ new: event }) => {
          void refreshTables(['dealwright_email_sends'])
          // A type that `news` does not list gives undefined here and stays silent, though the
          // sends were refreshed.
          const told = news[event.event_type]
          if (told) toast.info(told.title, { description: told.description })
        },
      )
      .subscribe()
    // Runs on unmount and before a new user id subscribes, so that one channel is open at a time.
    return () => void supabase.removeChannel(live)
  }, [userId])
}
