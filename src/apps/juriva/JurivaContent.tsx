import { AppFrame } from '#core/frame/AppFrame.tsx'
import { views } from './views.ts'

/** A law practice: each matter with its papers, hours and deadlines. */
export default function JurivaContent() {
  return <AppFrame app="juriva" groups={views} />
}
