/*
 * Shows a title over a fixed sentence that the section is still to come.
 */
import { Compass } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'

export const ComingSoonView = ({ title }: { title: string }) => (
  <EmptyState
    icon={Compass}
    title={title}
    description="This section is coming in the next phase."
    className="m-auto"
  />
)
