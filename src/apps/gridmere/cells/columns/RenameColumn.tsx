import { useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'

interface RenameColumnProps {
  property: PropertyRecord
  header: Element
  onRename: (name: string) => void
  onClose: () => void
}

/** The column's name to type over, in its header. */
export function RenameColumn({ property, header, onRename, onClose }: RenameColumnProps) {
  const [name, setName] = useState(property.name)
  const field = useRef<HTMLInputElement>(null)
  const isDone = useRef(false)
  const { left, top, width, height } = header.getBoundingClientRect()
  useLayoutEffect(() => field.current?.select(), [])
  const finish = (isKept: boolean) => {
    if (isDone.current) return
    isDone.current = true
    const typed = name.trim()
    if (isKept && typed && typed !== property.name) onRename(typed)
    onClose()
  }
  return createPortal(
    <input
      ref={field}
      aria-label="Column name"
      value={name}
      onChange={({ target }) => setName(target.value)}
      onBlur={() => field.current === document.activeElement || finish(true)}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter' || event.key === 'Tab') finish(true)
        else if (event.key === 'Escape') finish(false)
        else return
        event.preventDefault()
      }}
      style={{ left, top, width, height }}
      className="fixed z-50 border-2 border-ring bg-field px-2 font-medium text-[13px] outline-none"
    />,
    document.body,
  )
}
