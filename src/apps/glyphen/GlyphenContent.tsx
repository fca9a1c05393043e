import { AppFrame } from '#core/frame/AppFrame.tsx'
import { views } from './views.ts'

/** The icon library: what there is, what somebody gathers, and what the picker offers as the house's own. */
export default function GlyphenContent() {
  return <AppFrame app="glyphen" groups={views} />
}
