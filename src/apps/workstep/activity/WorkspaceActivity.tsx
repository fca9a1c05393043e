import { ActivityFeed } from './ActivityFeed.tsx'

export default function WorkspaceActivity() {
  return <ActivityFeed />
}
