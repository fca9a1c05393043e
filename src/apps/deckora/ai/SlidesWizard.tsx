/*
 * Shows a chat about the open deck. `send` adds the person's message to the list and passes that
 * list to `call`; the answer is added to the same list, with its slides laid out in the theme of
 * the deck. A button under such an answer puts the slides into the deck. The talk is held both in
 * state and in a map by deck id, so it is there again when the dialog is reopened.
 */
import { Plus, Send, Sparkles } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { counted } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDeck } from '../editor/deckControl.ts'
import { textsOf } from '../model/replaceText.ts'
import type { SlidePlan } from '../model/slide.ts'
import { laidOut } from './slideWords.ts'

interface Message {
  isOwn: boolean
  text: string
  /**
   * Left out when an answer brings no slides, so its presence alone decides whether the button for
   * adding them shows.
   */
  slides?: readonly SlidePlan[]
}

/** What was said about each deck, for as long as the page is open. */
const talks = new Map<string, readonly Message[]>()

/** Talks about the deck with a model, which knows what the slides say and can write others. */
export default function SlidesWizard({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  const { deck: row, theme, slides } = deck.lists()
  const [messages, setMessages] = useState(() => talks.get(row.id) ?? [])
  const [text, setText] = useState('')
  // Writes both places together: the state makes the dialog render, and the map outlives it. With
  // the state alone, a closed dialog would forget the message.
  const keep = (next: readonly Message[]) => {
    talks.set(row.id, next)
    setMessages(next)
  }
  // The texts of the deck go along with each message, so the model sees edits made in between. The
  // limits are the first 300 slides, 5000 characters for each, and the last 40 messages. Slides
  // that an answer offered aren't sent back, only its words.
  const call = useAiCall(
    (said: readonly Message[], signal) =>
      callFunction(
        'deckora-ai',
        {
          action: 'chat',
          workspaceId: row.workspace_id,
          deck: slides
            .slice(0, 300)
            .map(({ elements }) =>
              elements.flatMap(textsOf).filter(Boolean).join('\n').slice(0, 5000),
            ),
          messages: said.slice(-40).map(({ isOwn, text: words }) => ({ isOwn, text: words })),
        },
        signal,
      ),
    (answer, said) => {
      const plans = laidOut(answer.slides ?? [], { theme, style: 'professional' })
      // Builds on `said`, the list that was sent, which already ends with the question. With no
      // plans, `plans.length` is 0, and spreading a number adds no field.
      keep([
        ...said,
        { isOwn: false, text: answer.text ?? '', ...(plans.length && { slides: plans }) },
      ])
    },
  )
  const send = (event: FormEvent) => {
    event.preventDefault()
    const words = text.trim()
    // One question at a time. Two running calls would each build on their own list, and the later
    // answer would wipe out the earlier one.
    if (!words || call.isRunning) return
    // Passed on by hand, because `messages` holds the old list until the next render.
    const next = [...messages, { isOwn: true, text: words }]
    keep(next)
    setText('')
    call.run(next)
  }
  return (
    <Dialog
      open
      isLive
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <Sparkles aria-hidden className="size-4" /> AI
        </span>
      }
      description="Ask about your presentation, or for slides that it lacks."
    >
      <DialogBody className="min-h-48">
        <ul className="flex max-h-96 flex-col gap-2 overflow-y-auto">
          {messages.map((message, i) => (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: what was said stays in its order
              key={i}
              className={cn(
                'max-w-[85%] whitespace-pre-wrap rounded-xl px-3 py-2 [overflow-wrap:anywhere]',
                message.isOwn ? 'self-end bg-primary-tint' : 'self-start bg-muted',
              )}
            >
              {message.text}
              {message.slides && (
                <Button
                  size="sm"
                  className="mt-2 flex"
                  onClick={() => {
                    // The position is read at the click, not when the answer came: with slide 0 in
                    // front, the new ones start at 1. The button stays, so another click adds them
                    // again.
                    deck.addSlides(message.slides!, deck.index() + 1)
                    toast.success('Added after this slide')
                  }}
                >
                  <Plus aria-hidden /> Add {counted(message.slides.length, 'slide')}
                </Button>
              )}
            </li>
          ))}
          {call.isRunning && (
            <li className="self-start p-2">
              <Spinner className="size-5" />
            </li>
          )}
        </ul>
        <AiNotice call={call} />
      </DialogBody>
      <DialogFooter>
        <form onSubmit={send} className="flex w-full gap-2">
          <input
            autoFocus
            aria-label="Message"
            placeholder="Write three slides about our prices"
            maxLength={5000}
            value={text}
            onChange={({ target }) => setText(target.value)}
            className="h-8 min-w-0 flex-1 rounded-md border bg-field px-2.5 outline-none focus:border-ring"
          />
          <Button type="submit" disabled={!text.trim() || call.isRunning}>
            <Send aria-hidden /> Send
          </Button>
        </form>
      </DialogFooter>
    </Dialog>
  )
}
