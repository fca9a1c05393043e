import { Check } from 'lucide-react'
import { Fragment } from 'react'
import { cn } from '#core/ui/cn.ts'

const steps = { source: 'Source', upload: 'Upload', review: 'Review', done: 'Done' }
export type MigrationStep = keyof typeof steps
const keys = Object.keys(steps) as MigrationStep[]

/** How far the move is. */
export function MigrationSteps({ current }: { current: MigrationStep }) {
  const at = keys.indexOf(current)
  return (
    <ol className="mb-6 flex items-center gap-2">
      {keys.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && (
            <li aria-hidden className={cn('h-px w-8', index <= at ? 'bg-primary' : 'bg-border')} />
          )}
          <li
            aria-current={index === at ? 'step' : undefined}
            className={cn(
              'flex items-center gap-1.5',
              index === at ? 'font-medium' : 'text-muted-foreground',
            )}
          >
            <span
              className={cn(
                'grid size-5 place-items-center rounded-full text-2xs tabular-nums',
                index === at && 'bg-primary-fill text-white',
                index < at && 'bg-primary-tint text-primary',
                index > at && 'bg-accent',
              )}
            >
              {index < at ? <Check aria-label="Done:" className="size-3" /> : index + 1}
            </span>
            {steps[key]}
          </li>
        </Fragment>
      ))}
    </ol>
  )
}
