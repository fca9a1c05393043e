/*
 * Lets a row be dragged sideways over two coloured layers and runs the archive or trash callback
 * when it is let go far enough. One motion value holds the offset, and the opacity and size of
 * both icons derive from it, so they follow the finger without another React render.
 */
import { Archive, Trash2 } from 'lucide-react'
import { animate, motion, useMotionValue, useTransform } from 'motion/react'
import type { ReactNode } from 'react'

/** So far a finger moves a row before letting go does something, in pixels. */
const threshold = 100

interface SwipeRowProps {
  onSwipeArchive?: () => void
  onSwipeTrash?: () => void
  disabled?: boolean
  children: ReactNode
}

/**
 * Where matchMedia doesn't exist, this gives false and the row stays fixed.
 */
const isTouched = () => globalThis.matchMedia?.('(pointer: coarse)').matches ?? false

/** A row that a finger moves aside: to the right it is archived, to the left thrown away. A mouse selects text. */
export function SwipeRow({
  onSwipeArchive,
  onSwipeTrash,
  disabled = !isTouched(),
  children,
}: SwipeRowProps) {
  const x = useMotionValue(0)
  // At an offset of 50 the archive layer is half opaque. Values are clamped, so it stays at 1
  // beyond 100 and at 0 for any move to the left.
  const archiveShown = useTransform(x, [0, threshold], [0, 1])
  const trashShown = useTransform(x, [-threshold, 0], [1, 0])
  const archiveSize = useTransform(x, [0, 60, threshold], [0.5, 0.8, 1.2])
  const trashSize = useTransform(x, [-threshold, -60, 0], [1.2, 0.8, 0.5])
  // Stands after the hooks, which must run in the same order on every render.
  if (disabled) return children
  const end = async () => {
    const at = x.get()
    // Exactly 100 pixels isn't enough. A side without a callback gives undefined, so the row
    // springs back as after a short drag.
    const act = at > threshold ? onSwipeArchive : at < -threshold ? onSwipeTrash : undefined
    if (act) {
      // The callback waits until the row has slid aside. The offset is then reset, or a row that
      // stays mounted would remain moved.
      await animate(x, at > 0 ? 400 : -400, { duration: 0.25 })
      act()
      x.set(0)
    } else {
      void animate(x, 0, { type: 'spring', stiffness: 500, damping: 30 })
    }
  }
  return (
    <div className="relative h-full overflow-hidden">
      <motion.div
        style={{ opacity: archiveShown }}
        className="absolute inset-0 flex items-center bg-success px-5 text-white"
      >
        <motion.span style={{ scale: archiveSize }}>
          <Archive aria-hidden className="size-5" />
        </motion.span>
      </motion.div>
      <motion.div
        style={{ opacity: trashShown }}
        className="absolute inset-0 flex items-center justify-end bg-destructive px-5 text-white"
      >
        <motion.span style={{ scale: trashSize }}>
          <Trash2 aria-hidden className="size-5" />
        </motion.span>
      </motion.div>
      <motion.div
        drag="x"
        dragConstraints={{ left: -180, right: 180 }}
        dragElastic={0.15}
        style={{ x }}
        onDragEnd={end}
        className="h-full"
      >
        {children}
      </motion.div>
    </div>
  )
}
