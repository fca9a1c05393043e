import { useProject } from '../project/projectTasks.ts'
import { ActivityFeed } from './ActivityFeed.tsx'

export default function ProjectActivity() {
  return <ActivityFeed projectId={useProject().projectId} />
}
