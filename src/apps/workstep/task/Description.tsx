/*
 * Loads a task's description, lets it be edited as a draft and can ask the AI for a better
 * wording. The text is fetched apart from the task, so there are two sources: a value on the task
 * itself wins over the fetched one. Saving updates the task first and then the query cache, so
 * both agree afterwards.
 */
import { useRef } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { FieldAnswer } from '#core/ai/FieldAnswer.tsx'
import { queryClient } from '#core/data/queries.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { storableText } from '#lib/text.ts'
import { useWorkstepAi } from '../ai/useWorkstepAi.ts'
import { useProject } from '../project/projectTasks.ts'
import { useDescription } from '../records/descriptions.ts'
import { descriptionKey, type TaskRow } from '../records/taskRows.ts'

/** `description` is there where it was written here and isn't stored yet. */
type Described = WorkstepTask & Pick<TaskRow, 'description'>

export function Description({ task }: { task: Described }) {
  const query = useDescription(task)
  // Undefined means nothing was written here, so the fetched text counts. Null means it was
  // emptied here, and must not let the old text back in: with null here and "Call them" fetched,
  // the field is empty.
  const own = task.description
  return (
    <section aria-label="Description" className="flex flex-col gap-1.5">
      <QueryView
        query={query}
        isEmpty={() => false}
        loading={<Skeleton className="h-16" />}
        failure="The description could not be loaded."
      >
        {(text) => <DescriptionField task={task} text={(own === undefined ? text : own) ?? ''} />}
      </QueryView>
    </section>
  )
}

function DescriptionField({ task, text }: { task: WorkstepTask; text: string }) {
  const { canEdit, updateTask } = useProject()
  const field = useRef<HTMLTextAreaElement>(null)
  const improving = useWorkstepAi('improveDescription')
  // Text of nothing but spaces is stored as null. `seen` is the earlier text, if there is one to
  // pass on: an empty string becomes null to match the stored form, while undefined sends no
  // earlier value at all.
  const save = (next: string, seen?: string) => {
    const description = next.trim() ? storableText(next) : null
    // What stood there goes along with the change, so it is written first.
    updateTask(
      task.id,
      { description },
      seen === undefined ? undefined : { description: seen || null },
    )
    // Puts the new text in the cache without another fetch, so opening the task again doesn't show
    // the old one.
    queryClient.setQueryData(descriptionKey(task.id), description)
  }
  // The draft supplies the textarea's props, and Improve sends its current value, which includes
  // typing that isn't saved yet. The answer is shown with the text that was asked about, as the
  // field may have changed since.
  const draft = useDraft(text, save)
  return (
    <>
      <header className="flex min-h-7 items-center justify-between">
        <h3 className="font-medium">Description</h3>
        {canEdit && (
          <AiButton
            size="sm"
            variant="ghost"
            call={improving}
            onClick={() => improving.run({ title: task.title, description: draft.value })}
          >
            Improve
          </AiButton>
        )}
      </header>
      <textarea
        {...draft}
        ref={field}
        rows={2}
        readOnly={!canEdit}
        aria-label="Description"
        placeholder={canEdit ? 'What is to be done?' : 'None'}
        maxLength={100_000}
        className="field-sizing-content max-h-96 min-h-16 resize-none rounded-md border border-transparent bg-muted px-2.5 py-2 outline-none focus-visible:border-ring focus-visible:bg-field"
      />
      <AiNotice call={improving} />
      {improving.result && (
        <FieldAnswer
          field={field}
          read={improving.asked?.description ?? ''}
          answer={improving.result}
          onClose={improving.discard}
        />
      )}
    </>
  )
}
