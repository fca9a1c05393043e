import { BadgeDollarSign } from 'lucide-react'
import { useNavigate } from 'react-router'
import { EmptyState } from '#core/ui/EmptyState.tsx'

/** Hours and invoices need a company's books; this leads to where they are set up. */
export function MissingBooks() {
  const navigate = useNavigate()
  return (
    <EmptyState
      icon={BadgeDollarSign}
      title="Your practice has no books yet"
      description="Hours and invoices of matters stand in Fiscora. Set up your company there, or ask for access to its sales."
      actionLabel="Open Fiscora"
      onAction={() => navigate('/fiscora')}
    />
  )
}
