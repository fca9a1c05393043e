import { cn } from '#core/ui/cn.ts'

/** What other programs send to an incoming webhook. */
export const HowToCall = ({ className }: { className?: string }) => (
  <p className={cn('text-muted-foreground text-xs leading-5', className)}>
    A program adds a task by a POST to the address:{' '}
    <code className="rounded-sm bg-muted px-1 py-0.5 text-foreground">
      {'{"title": "Call back", "priority": "high", "due_date": "2027-01-31"}'}
    </code>{' '}
    Beside the title, all is optional; <code>description</code> and <code>owner</code> are known
    too. Up to a hundred come at once as <code>{'{"tasks": […]}'}</code>.
  </p>
)
