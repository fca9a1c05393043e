/*
 * Wraps a member's row so that it can be dragged sideways over two coloured layers, one for
 * removal and one for the next role. A single motion value, x, holds the drag distance; the
 * opacity of both layers and of their signs derives from it without rendering React again. Letting
 * go reads x, runs the matching callback if the row went far enough, and then slides the row back.
 */
import { ChevronLeft, ChevronRight, type LucideIcon, Shield, Trash } from 'lucide-react'
import { animate, motion, useMotionValue, useTransform } from 'motion/react'
import { type ReactNode, useState } from 'react'
import { nextRole, type OrgRole, roleLabels } from '#lib/organizations/roles.ts'

interface SwipeableMemberRowProps {
  currentRole: OrgRole
  canModify: boolean
  onRoleChange: (role: OrgRole) => Promise<unknown>
  onRemove: () => Promise<unknown>
  children: ReactNode
}

/** How far a row is drawn before letting go does something, and how far it goes at all. */
const threshold = 80
/**
 * The distances are in pixels. The threshold has to stay below the limit, or the drag constraints
 * would keep an action from being reached.
 */
const limit = 120

interface HintProps {
  icon: LucideIcon
  className: string
  by: number
}

/** Shows for a moment that the row can be drawn to this side. */
const Hint = ({ icon: Icon, className, by }: HintProps) => (
  <motion.span
    aria-hidden
    initial={{ opacity: 0.4, x: 0 }}
    animate={{ opacity: 0, x: by }}
    transition={{ delay: 1, duration: 0.5 }}
    className={`pointer-events-none absolute inset-y-0 flex items-center ${className}`}
  >
    <Icon className="size-4" />
  </motion.span>
)

/** On a touch screen: drawn to the right a member gets the next role, to the left they leave. */
export function SwipeableMemberRow({
  currentRole,
  canModify,
  onRoleChange,
  onRemove,
  children,
}: SwipeableMemberRowProps) {
  const x = useMotionValue(0)
  const [isBusy, setBusy] = useState(false)
  // Values outside the range are clamped, so this layer stays invisible while the row goes right.
  // At x = -40 its opacity is 0.4, at -80 it is 0.8.
  const removal = useTransform(x, [-limit, -threshold, 0], [1, 0.8, 0])
  const change = useTransform(x, [0, threshold, limit], [0, 0.8, 1])
  // The signs fade in to nearly half strength, such as 0.25 at 20 pixels, and are fully visible
  // from 40 on.
  const signs = useTransform(x, (by) => (Math.abs(by) < 40 ? Math.abs(by) / 80 : 1))
  // This return has to stay below the hooks, which React needs in the same order on each render.
  if (!canModify) return children

  const role = nextRole(currentRole)
  const run = async (rhythm: number[], work: () => Promise<unknown>) => {
    // Not every browser can vibrate, hence the optional call.
    navigator.vibrate?.(rhythm)
    setBusy(true)
    await work().finally(() => setBusy(false))
  }
  const release = async () => {
    const by = x.get()
    // Both comparisons are strict: a row let go at exactly 80 pixels just slides back.
    if (by > threshold) await run([10, 50, 10], () => onRoleChange(role))
    else if (by < -threshold) await run([30, 50, 30], onRemove)
    animate(x, 0, { duration: 0.2 })
  }
  return (
    <div className="relative overflow-clip rounded-lg">
      <motion.div
        aria-hidden
        style={{ opacity: removal }}
        className="absolute inset-0 flex items-center justify-end bg-destructive px-4 text-white"
      >
        <motion.span style={{ opacity: signs }} className="flex items-center gap-2">
          Remove <Trash className="size-4" />
        </motion.span>
      </motion.div>
      <motion.div
        aria-hidden
        style={{ opacity: change }}
        className="absolute inset-0 flex items-center bg-primary px-4 text-primary-foreground"
      >
        <motion.span style={{ opacity: signs }} className="flex items-center gap-2">
          <Shield className="size-4" /> {roleLabels[role]}
        </motion.span>
      </motion.div>
      <motion.div
        drag="x"
        dragDirectionLock
        dragConstraints={{ left: -limit, right: limit }}
        dragElastic={0.1}
        dragMomentum={false}
        onDragEnd={release}
        style={{ x }}
        className={isBusy ? 'pointer-events-none relative opacity-70' : 'relative touch-pan-y'}
      >
        {children}
        <Hint icon={ChevronRight} className="left-1" by={10} />
        <Hint icon={ChevronLeft} className="right-1" by={-10} />
      </motion.div>
    </div>
  )
}
