import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useBoard } from '../board/boardContext.ts'
import { placePlan } from './placePlan.ts'

/** Has a model think along: it writes the notes, and the board lays them out. */
export function AiBoardDialog({ onClose }: { onClose: () => void }) {
  const board = useBoard()
  const { workspace_id } = board.lists().board
  const [text, setText] = useState('')
  const call = useAiCall(
    (description: string, signal) =>
      callFunction('slatewell-ai', { workspaceId: workspace_id, description }, signal),
    (plan) => {
      const { view } = board.stage
      const { elements, connectors } = placePlan(plan, view.middle())
      const ids = new Set(board.create(elements, connectors))
      view.fit(
        board.lists().elements.filter(({ id }) => ids.has(id)),
        { most: 1 },
      )
      onClose()
    },
  )
  return (
    <Dialog
      open
      size="sm"
      onOpenChange={onClose}
      title="AI Generate"
      description="Say what you want to think about. You get notes, a process or a framework to go on with."
    >
      <DialogBody>
        <Field label="What is the board about?">
          <Textarea
            autoFocus
            rows={4}
            maxLength={5000}
            value={text}
            onChange={({ target }) => setText(target.value)}
            placeholder="How we bring a new colleague on board in their first month"
          />
        </Field>
        <AiNotice call={call}>A template may serve as well.</AiNotice>
      </DialogBody>
      <DialogFooter>
        {call.isRunning && (
          <Button variant="outline" onClick={call.stop}>
            Stop
          </Button>
        )}
        <Button disabled={!text.trim()} busy={call.isRunning} onClick={() => call.run(text.trim())}>
          <Sparkles aria-hidden /> Generate
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
