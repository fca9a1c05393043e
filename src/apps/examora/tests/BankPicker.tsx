/*
 * Lets somebody search the question bank, tick questions and hand copies of them to the caller.
 * Search text and ticks are separate state: the first steers which pages are read, the second
 * holds bare ids. On confirming, the chosen questions are read by id, turned into drafts by copyOf
 * and passed to onPick, after which the dialog closes.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'
import { copyOf, type QuestionDraft, questions, readQuestions, textOf } from '../records/tests.ts'

interface BankPickerProps {
  /**
   * Gets finished drafts in one call, however many were ticked.
   */
  onPick: (drafts: QuestionDraft[]) => void
  onClose: () => void
}

/** Questions of the bank, to be copied into a test. */
export function BankPicker({ onPick, onClose }: BankPickerProps) {
  const { workspaceId } = useExamora()
  const [search, setSearch] = useState('')
  // Ids rather than rows, and not reset by a new search, so questions can be gathered over several
  // searches.
  const [chosen, setChosen] = useState<string[]>([])
  // The field follows the typing at once, while the query uses the settled text. The search covers
  // the question's text inside its JSON content and the category.
  const { query, readOn } = questions.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['content->>text', 'category'] },
  })
  return (
    <Dialog open onOpenChange={onClose} title="From the bank" size="lg">
      <DialogBody className="flex flex-col gap-3">
        <SearchField label="Search questions" value={search} onValueChange={setSearch} />
        <QueryView
          query={query}
          empty={<p className="text-muted-foreground">No questions found.</p>}
        >
          {(rows) => (
            <div className="flex flex-col gap-2.5">
              <CheckboxList
                value={chosen}
                onValueChange={setChosen}
                options={rows.map((question) => ({
                  value: question.id,
                  label: textOf(question) || '—',
                  description: `${question.category} · ${question.difficulty} · ${plural(question.points, 'point')}`,
                }))}
              />
              {readOn && (
                <Button variant="ghost" size="sm" onClick={() => void readOn()}>
                  Show more
                </Button>
              )}
            </div>
          )}
        </QueryView>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button
          disabled={chosen.length === 0}
          onClick={async () => {
            // Reading comes first, so a failed read throws before anything is handed over and the
            // dialog stays open with its ticks.
            onPick((await readQuestions({ ids: chosen })).map(copyOf))
            onClose()
          }}
        >
          Copy {chosen.length > 0 && plural(chosen.length, 'question')}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
