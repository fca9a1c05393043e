/*
 * Shows the activity feed without a project, for the whole workspace.
 */
import { WorkstepActivityFeed } from './WorkstepActivityFeed.tsx'

export default function WorkspaceActivity() {
  return <WorkstepActivityFeed />
}
