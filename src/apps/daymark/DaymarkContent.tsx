import { CalendarCheck } from 'lucide-react'
import { useCallback } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useFinder } from '#core/ui/finders.ts'
import { Onboarding } from './onboarding/Onboarding.tsx'
import { useDaymarkOnboarding } from './onboarding/useDaymarkOnboarding.ts'
import { BookingLinkCard } from './parts/BookingLinkCard.tsx'
import { useDaymark } from './parts/useDaymark.ts'
import { findBookings } from './records/bookings.ts'
import { views } from './views.ts'

/** A host's bookings, their hours and the links by which customers find them. */
export default function DaymarkContent() {
  const { workspaceId } = useDaymark()
  const navigate = useNavigate()
  const open = useCallback((place: string) => void navigate(`/daymark/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'daymark', workspace_id: workspaceId })
  useFinder({
    group: 'Bookings',
    find: async (words, signal) => {
      const text = words.join(' ')
      if (!workspaceId || text.length < 2) return []
      return (await findBookings(workspaceId, text, signal)).map((booking) => ({
        id: booking.id,
        label: booking.guest_name,
        icon: CalendarCheck,
        detail: booking.title,
        date: booking.starts_at,
        run: () => open(`bookings/${booking.id}`),
      }))
    },
  })
  const onboarding = useDaymarkOnboarding()
  // The first steps stand where the calendar will; every other place is open meanwhile.
  const isAtStart = /^\/daymark(\/schedule)?\/?$/.test(useLocation().pathname)
  return (
    <AppFrame app="calendar" groups={views} notices={notices} tree={<BookingLinkCard />}>
      {onboarding.showOnboarding && isAtStart ? <Onboarding {...onboarding} /> : undefined}
    </AppFrame>
  )
}
