import { useFrame } from '#core/frame/useFrame.ts'
import { useGoKeys } from '#core/frame/useGoKeys.ts'

const places = {
  m: 'my-tasks',
  i: 'inbox',
  a: 'activity',
  r: 'reports',
  n: 'integrations',
}

/** "G" and a letter lead to the app's places. It stands within the frame that opens them. */
export function PlaceKeys() {
  useGoKeys(places, useFrame().open, 500)
  return null
}
