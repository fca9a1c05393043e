import { ArrowLeft, UserPlus, UsersRound } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { GrantFigures } from '../GrantFigures.tsx'
import { CohortAllocation } from './CohortAllocation.tsx'
import { GrantWizard } from './GrantWizard.tsx'

const flows = [
  {
    id: 'one',
    icon: UserPlus,
    title: 'Grant to one person',
    text: 'Start from the position: it proposes how the equity is earned, how it vests and which kind of grant fits.',
  },
  {
    id: 'cohort',
    icon: UsersRound,
    title: 'Allocate to a group',
    text: 'Split one budget over a group by what each contributed, to the last share, and issue all grants at once.',
  },
] as const

/** A guided place for issuing equity. A flow that ends returns here. */
export function GrantingStudioView({ onClose }: { onClose: () => void }) {
  const [flow, setFlow] = useState<(typeof flows)[number]['id']>()
  const goHome = () => setFlow(undefined)
  if (flow === 'one') return <GrantWizard onDone={goHome} />
  if (flow === 'cohort') return <CohortAllocation onDone={goHome} />
  return (
    <>
      <header className="flex items-center gap-2">
        <Button variant="ghost" size="sm" onClick={onClose}>
          <ArrowLeft aria-hidden />
          All grants
        </Button>
        <h2 className="font-semibold text-base">Granting studio</h2>
      </header>
      <GrantFigures />
      <div className="grid grid-cols-2 gap-4">
        {flows.map(({ id, icon: Icon, title, text }) => (
          <button
            key={id}
            type="button"
            onClick={() => setFlow(id)}
            className="rounded-lg text-left"
          >
            <Card interactive className="flex h-full gap-4 p-5">
              <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-primary-tint text-primary">
                <Icon aria-hidden className="size-5" />
              </span>
              <span>
                <span className="font-medium text-base">{title}</span>
                <span className="mt-1 block text-muted-foreground">{text}</span>
              </span>
            </Card>
          </button>
        ))}
      </div>
    </>
  )
}
