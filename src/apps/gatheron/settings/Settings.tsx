/*
 * Shows the reader's choices for new recordings: who hears them, which microphone is used, and a
 * button that shows the introduction again. The choices are read and stored through
 * `useRecordingChoices`; nothing is kept in this component. The microphones come from the browser
 * and are read again whenever a device is plugged in or removed.
 */
import { useEffect, useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBeginning } from '../parts/recording.ts'
import { useRecordingChoices } from '../recorder/useRecordingChoices.ts'

/**
 * These two values stand for a yes or no: `me` is `keepsPrivate` true, `members` is false. The
 * select below translates both ways.
 */
const hearers = [
  { value: 'members', label: 'Everybody in the workspace' },
  { value: 'me', label: 'Only me, until I share them' },
]

/** What holds for the reader's own recordings. */
export default function Settings() {
  const { keepsPrivate, setKeepsPrivate, microphone, setMicrophone } = useRecordingChoices()
  const { showTour } = useBeginning()
  const microphones = useMicrophones()
  // A stored microphone that isn't among those found, such as an unplugged headset, is shown as
  // the device's own choice. The stored value isn't touched, so it is selected again once the
  // headset is back.
  return (
    <div className="max-w-3xl">
      <SettingList>
        <Field
          layout="row"
          label="Who hears new recordings"
          help="You can say otherwise for each of them."
        >
          <Select
            className="w-64"
            value={keepsPrivate ? 'me' : 'members'}
            onValueChange={(who) =>
              setKeepsPrivate(who === 'me').catch((error: Error) => toast.error(error.message))
            }
            options={hearers}
          />
        </Field>
        <Field
          layout="row"
          label="Microphone"
          help={
            microphones.length > 0
              ? 'On this device'
              : 'Others can be chosen once you have recorded on this device.'
          }
        >
          <Select
            className="w-64"
            value={microphones.some(({ value }) => value === microphone) ? microphone : ''}
            onValueChange={setMicrophone}
            options={[{ value: '', label: 'The one this device uses' }, ...microphones]}
          />
        </Field>
        <Field layout="row" label="First steps" help="Says once more what recordings do">
          <Button variant="outline" onClick={showTour}>
            Show again
          </Button>
        </Field>
      </SettingList>
    </div>
  )
}

/** Browsers name them to those alone who have let the page listen. */
function useMicrophones() {
  const [found, setFound] = useState<{ value: string; label: string }[]>([])
  useEffect(() => {
    const devices = navigator.mediaDevices
    // Browsers leave `mediaDevices` out on pages that aren't served securely. The list then stays
    // empty.
    if (!devices) return
    const read = async () => {
      // A failed request counts as no devices, so the select still offers its first option.
      const all = await devices.enumerateDevices().catch(() => [])
      setFound(
        all
          .filter(({ kind, label, deviceId }) => {
            // Without permission the labels are empty, and a nameless entry couldn't be told from
            // the next. `default` is some browsers' alias for the system's microphone, which the
            // first option already covers.
            return kind === 'audioinput' && label && deviceId !== 'default'
          })
          .map(({ deviceId, label }) => ({ value: deviceId, label })),
      )
    }
    void read()
    // The same function is added and removed; a new one in the cleanup would leave this listener
    // behind.
    devices.addEventListener('devicechange', read)
    return () => devices.removeEventListener('devicechange', read)
  }, [])
  return found
}
