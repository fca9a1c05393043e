import { Receipt } from 'lucide-react'
import { type DragEvent, type ReactNode, useState } from 'react'

interface ReceiptDropProps {
  /** Without it, files are let pass. */
  onFiles?: (files: File[]) => void
  children: ReactNode
}

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

/** A screen that takes receipts wherever they are dropped. */
export function ReceiptDrop({ onFiles, children }: ReceiptDropProps) {
  const [isOver, setIsOver] = useState(false)
  if (!onFiles) return children
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a button opens the same files by keyboard
    <div
      className="relative flex min-h-0 flex-1 flex-col gap-4"
      onDragOver={(event) => {
        if (!holdsFiles(event)) return
        event.preventDefault()
        setIsOver(true)
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false)
      }}
      onDrop={(event) => {
        if (!holdsFiles(event)) return
        event.preventDefault()
        setIsOver(false)
        onFiles([...event.dataTransfer.files])
      }}
    >
      {children}
      {isOver && (
        <div className="pointer-events-none absolute inset-0 z-30 flex flex-col items-center justify-center gap-2 rounded-lg border-2 border-primary border-dashed bg-background/90">
          <Receipt aria-hidden className="size-8 text-primary" />
          <p className="font-semibold">Drop the receipt to hand it in</p>
          <p className="text-muted-foreground">
            Pictures and PDFs; several become one expense each
          </p>
        </div>
      )}
    </div>
  )
}
