/*
 * Shows the app's views inside the frame of the suite.
 */
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { views } from './views.ts'

export default function BazaroApp() {
  return <AppFrame app="bazaro" groups={views} />
}
