import { AppFrame } from '#core/frame/AppFrame.tsx'
import { views } from './views.ts'

/** What other companies look like, fetched by their domain and kept for the workspace. */
export default function RetrivoContent() {
  return <AppFrame app="retrivo" groups={views} />
}
