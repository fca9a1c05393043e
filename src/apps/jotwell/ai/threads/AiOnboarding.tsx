import { FilePlus2, type LucideIcon, MessagesSquare, ShieldCheck } from 'lucide-react'
import { motion } from 'motion/react'
import { useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'

interface Step {
  icon: LucideIcon
  title: string
  text: string
}

const steps: readonly Step[] = [
  {
    icon: MessagesSquare,
    title: 'Ask about what you write',
    text: 'The assistant reads the open page and what you have marked on it. Only you can read your chats.',
  },
  {
    icon: FilePlus2,
    title: 'Turn answers into pages',
    text: 'Put an answer below the block you are in, or have it write a page. Nothing changes until you agree.',
  },
  {
    icon: ShieldCheck,
    title: 'Mind the month’s budget',
    text: 'The meter below shows what your questions have cost, and what your admins allow.',
  },
]

interface AiOnboardingProps {
  open: boolean
  onClose: () => void
}

/** The first look around, over the chat. */
export const AiOnboarding = ({ open, onClose }: AiOnboardingProps) =>
  open ? <Tour onClose={onClose} /> : null

function Tour({ onClose }: { onClose: () => void }) {
  const [at, setAt] = useState(0)
  const { icon: Icon, title, text } = steps[at]!
  const isLast = at === steps.length - 1
  useEffect(() => {
    const leave = (event: KeyboardEvent) => event.key === 'Escape' && onClose()
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [onClose])
  return (
    <motion.div
      role="dialog"
      aria-label="Jotwell AI onboarding"
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      transition={{ duration: 0.15 }}
      className="absolute inset-0 z-10 grid place-items-center bg-background/80 p-6 backdrop-blur-xs"
    >
      <motion.div
        initial={{ y: 8 }}
        animate={{ y: 0 }}
        transition={{ duration: 0.2 }}
        className="flex w-full max-w-xs flex-col gap-3 rounded-lg border bg-card p-5 shadow-dialog"
      >
        <span className="grid size-9 place-items-center rounded-md bg-primary-tint text-primary">
          <Icon aria-hidden className="size-4.5" />
        </span>
        <div aria-live="polite">
          <p className="font-semibold text-base">{title}</p>
          <p className="mt-1 text-muted-foreground">{text}</p>
        </div>
        <div className="flex items-center gap-2 pt-1">
          <span aria-hidden className="mr-auto flex gap-1">
            {steps.map((step, i) => (
              <span
                key={step.title}
                className={cn(
                  'h-1.5 rounded-full transition-[width]',
                  i === at ? 'w-4 bg-primary' : 'w-1.5 bg-border',
                )}
              />
            ))}
          </span>
          <Button size="sm" variant="ghost" onClick={onClose}>
            Skip
          </Button>
          <Button size="sm" autoFocus onClick={() => (isLast ? onClose() : setAt(at + 1))}>
            {isLast ? 'Got it' : 'Next'}
          </Button>
        </div>
      </motion.div>
    </motion.div>
  )
}
