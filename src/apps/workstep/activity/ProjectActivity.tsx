/*
 * Shows the activity feed of the project that `useProject` gives.
 */
import { useProject } from '../project/projectTasks.ts'
import { WorkstepActivityFeed } from './WorkstepActivityFeed.tsx'

export default function ProjectActivity() {
  return <WorkstepActivityFeed projectId={useProject().projectId} />
}
