/*
 * Lets a host choose the time zone of their hours and the minutes on which meetings begin, and
 * start the introduction again. The values shown come from the `hostSettings` query, not from
 * state kept here. There is no save button: each control stores its own field as soon as it
 * changes.
 */
import { useQuery } from '@tanstack/react-query'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { useDaymarkOnboarding } from '../onboarding/useDaymarkOnboarding.ts'
import { useDaymark } from '../parts/useDaymark.ts'
import { deviceZone, hostSettings, saveHostSettings } from '../records/ownHours.ts'

/**
 * The select deals in text, so a step of 15 minutes is offered as "15" and turned back into a
 * number when saved. Without a step, null is stored.
 */
const steps = [
  { value: '', label: 'By the meeting’s length' },
  ...[10, 15, 20, 30, 60].map((minutes) => ({
    value: String(minutes),
    label: minutes === 60 ? 'On the hour' : `Every ${minutes} minutes`,
  })),
]

/** The clocks by which the reader's hours are read, and on which minutes their meetings begin. */
export default function Preferences() {
  // May be undefined; the controls then save nothing, as each checks it before calling
  // `saveHostSettings`.
  const { userId } = useDaymark()
  // There may be no settings yet. The time zone field then shows the device's zone, which is
  // stored only once the reader picks one.
  const query = useQuery(hostSettings(userId))
  const { resetOnboarding } = useDaymarkOnboarding()
  const { open } = useFrame()
  return (
    <QueryView query={query} failure="Your settings could not be loaded.">
      {(settings) => (
        <div className="max-w-3xl">
          <SettingList>
            <Field
              layout="row"
              label="Time zone"
              help="Your hours and absences are read by it, wherever you travel. Guests see times in their own."
            >
              <TimezonePicker
                value={settings?.timezone ?? deviceZone()}
                onChange={(timezone) => userId && void saveHostSettings(userId, { timezone })}
              />
            </Field>
            <Field layout="row" label="Meetings begin" help="Which times guests are offered">
              <Select
                className="w-52"
                value={String(settings?.step_minutes ?? '')}
                onValueChange={(step) =>
                  userId &&
                  void saveHostSettings(userId, { step_minutes: step ? Number(step) : null })
                }
                options={steps}
              />
            </Field>
            <Field
              layout="row"
              label="First steps"
              help="Goes through your link, hours and first event type once more"
            >
              <Button
                variant="outline"
                onClick={() => {
                  // Resetting alone would leave the reader on this page, so the schedule is opened
                  // after it.
                  resetOnboarding()
                  open('schedule')
                }}
              >
                Show again
              </Button>
            </Field>
          </SettingList>
        </div>
      )}
    </QueryView>
  )
}
