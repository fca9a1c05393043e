import { useQuery } from '@tanstack/react-query'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import { readObject, readText } from '#lib/read.ts'
import { useGatheron } from '../parts/useGatheron.ts'

/** What the reader has chosen for all their recordings: who hears them, and the microphone of this device. */
export function useRecordingChoices() {
  const { userId } = useGatheron()
  const { data } = useQuery(preferencesOf(userId))
  const [microphone, setMicrophone] = useStoredValue('gatheron-microphone', (stored) =>
    readText(stored, ''),
  )
  return {
    keepsPrivate: readObject(data?.gatheron).keeps_private === true,
    setKeepsPrivate: async (keeps_private: boolean) => {
      if (userId) await setPreference(userId, 'gatheron', { keeps_private })
    },
    /** Its id; the device's own choice without one. */
    microphone,
    setMicrophone,
  }
}
