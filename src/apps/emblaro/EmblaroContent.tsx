import { AppFrame } from '#core/frame/AppFrame.tsx'
import { views } from './views.ts'

/** Where a workspace gets its logo, and chooses those of its apps and of the tools that it names. */
export default function EmblaroContent() {
  return <AppFrame app="emblaro" groups={views} />
}
