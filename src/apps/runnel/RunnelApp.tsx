import { AppFrame } from '#core/frame/AppFrame.tsx'
import { editorShortcuts } from './editor/useEditorKeys.ts'
import { views } from './views.ts'

/** Workflows as drawings: they can be tried out, and none of them runs. */
export default function RunnelApp() {
  return <AppFrame app="runnel" groups={views} keys={editorShortcuts} />
}
