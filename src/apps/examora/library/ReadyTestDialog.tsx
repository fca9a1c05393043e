/*
 * Lists a test's questions together with their answers, and offers to copy the test or to begin an
 * assessment with it. The dialog is always rendered open, so it goes away only when the parent
 * stops rendering it. Model solutions and starter code aren't shown.
 */
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { type QuestionType, questionTypes } from '#lib/assessments/vocabulary.ts'
import { plural } from '#lib/text.ts'
import { textIn } from '../questions/questionDraft.ts'
import type { ReadyTest } from './readyTests.ts'

interface ReadyTestDialogProps {
  /**
   * Question texts, and labels within one question, serve as list keys and so have to be unique.
   * Each type has to be a key of questionTypes, as its name is read without a check. In a ranking
   * every entry gets a tick, since the order is the answer.
   */
  test: ReadyTest
  onUse: () => Promise<unknown>
  onBegin: () => Promise<unknown>
  onClose: () => void
}

/** All questions of a ready-made test, before somebody takes it. */
export const ReadyTestDialog = ({ test, onUse, onBegin, onClose }: ReadyTestDialogProps) => (
  <Dialog
    open
    onOpenChange={onClose}
    size="lg"
    title={test.title}
    description={`${test.description} ${plural(test.duration_minutes, 'minute')}.`}
  >
    <DialogBody>
      <ol className="flex list-decimal flex-col gap-4 pl-5">
        {test.questions.map(({ type, content, options = [], explanation }) => (
          <li key={textIn(content.text)}>
            <span className="whitespace-pre-wrap">{textIn(content.text)}</span>
            <span className="ml-2 text-muted-foreground text-xs">
              {questionTypes[type as QuestionType].name}
            </span>
            {options.length > 0 && (
              <ul className="mt-1 text-muted-foreground">
                {options.map(({ label, is_correct }) => (
                  <li key={label}>
                    {type === 'ranking' || is_correct ? '✓' : '·'} {label}
                  </li>
                ))}
              </ul>
            )}
            {explanation && <p className="mt-1 text-muted-foreground text-xs">{explanation}</p>}
          </li>
        ))}
      </ol>
    </DialogBody>
    <DialogFooter>
      <DialogClose>Close</DialogClose>
      <Button variant="outline" onClick={onUse}>
        Copy to the library
      </Button>
      <Button onClick={onBegin}>Make an assessment</Button>
    </DialogFooter>
  </Dialog>
)
