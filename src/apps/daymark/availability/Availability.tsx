import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { deviceZone, hostSettings } from '../records/ownHours.ts'
import { OutOfOfficeCard } from './OutOfOfficeCard.tsx'
import { WeeklyAvailabilityEditor } from './WeeklyAvailabilityEditor.tsx'

/** When the reader can be booked. */
export default function Availability() {
  const { userId } = useDaymark()
  const { open } = useFrame()
  const { data: settings } = useQuery(hostSettings(userId))
  const zone = settings?.timezone ?? deviceZone()
  return (
    <div className="flex max-w-4xl flex-col gap-8">
      <Section
        title="Weekly hours"
        description={`By the clocks of ${zone.replaceAll('_', ' ')}. Changes are saved at once.`}
        actions={
          <Button variant="ghost" onClick={() => open('preferences')}>
            Change time zone
          </Button>
        }
      >
        <WeeklyAvailabilityEditor />
      </Section>
      <OutOfOfficeCard />
    </div>
  )
}
