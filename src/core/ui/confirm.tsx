import { type ReactNode, useEffect, useState } from 'react'
import { AlertDialog, AlertDialogClose } from './AlertDialog.tsx'
import { Button } from './Button.tsx'

export interface Question {
  title: string
  description?: ReactNode
  /** The verb of what will happen: "Delete", "Send to 12 people". */
  confirmLabel: string
  cancelLabel?: string
  /** What would make the question needless: it counts as a no, and happens then. */
  instead?: { label: string; run: () => void }
  destructive?: boolean
}

interface Asked extends Question {
  answer: (yes: boolean) => void
}

/** Every open dialog is a host of its own, so that a question belongs to the topmost one. */
const hosts: ((asked: Asked) => void)[] = []
/** What was asked while the page's host was still on its way: a press right after the page has opened. */
const early: Asked[] = []

/** Asks before something that can't be taken back. False when the user does anything but agree. */
export function confirm(question: Question): Promise<boolean> {
  return new Promise((answer) => {
    const asked = { ...question, answer }
    const ask = hosts.at(-1)
    if (ask) ask(asked)
    else early.push(asked)
  })
}

/** Shows the questions of `confirm`. The page has one; dialogs bring their own. */
export function ConfirmHost() {
  const [asked, setAsked] = useState<Asked>()
  const [open, setOpen] = useState(false)

  useEffect(() => {
    let waiting: Asked | undefined
    const ask = (next: Asked) => {
      // A question that another one replaces, or whose host goes away, counts as declined.
      waiting?.answer(false)
      waiting = next
      setAsked(next)
      setOpen(true)
    }
    hosts.push(ask)
    early.splice(0).forEach(ask)
    return () => {
      hosts.splice(hosts.indexOf(ask), 1)
      waiting?.answer(false)
    }
  }, [])

  if (!asked) return null
  return (
    <AlertDialog
      open={open}
      onOpenChange={(next) => {
        setOpen(next)
        asked.answer(false)
      }}
      title={asked.title}
      description={asked.description}
    >
      <AlertDialogClose>{asked.cancelLabel ?? 'Cancel'}</AlertDialogClose>
      {asked.instead && (
        <Button
          variant="outline"
          onClick={() => {
            setOpen(false)
            asked.answer(false)
            asked.instead?.run()
          }}
        >
          {asked.instead.label}
        </Button>
      )}
      <Button
        variant={asked.destructive ? 'destructive' : 'default'}
        onClick={() => {
          setOpen(false)
          asked.answer(true)
        }}
      >
        {asked.confirmLabel}
      </Button>
    </AlertDialog>
  )
}
