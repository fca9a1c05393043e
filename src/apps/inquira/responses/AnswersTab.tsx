/*
 * Lets the reader switch between a table of single answers and a summary by question. The
 * questions that were asked are queried once here, and both views work from that same result. The
 * switch is built here as well and handed down, so that each view can place it among its own
 * controls.
 */
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { readOneOf } from '#lib/read.ts'
import type { FormTabProps } from '../form/allTabs.ts'
import { useAskedQuestions } from '../records/responses.ts'
import { ResponseTable } from './ResponseTable.tsx'
import { SummaryView } from './SummaryView.tsx'

/**
 * Any stored value but these two names is read as 'table'.
 */
const readView = (stored: unknown) => readOneOf(stored, ['table', 'summary'], 'table')

/** What people answered: one by one, or all together. */
export default function AnswersTab({ form, update, detail }: FormTabProps) {
  // The key holds no form id, so the choice carries over from one form to the next.
  const [view, setView] = useStoredValue('inquira-answers', readView)
  const asked = useAskedQuestions(form)
  const choice = (
    <SegmentedControl
      label="How answers are shown"
      value={view}
      onValueChange={setView}
      options={[
        { value: 'table', label: 'Table' },
        { value: 'summary', label: 'Summary' },
      ]}
    />
  )
  return (
    <QueryView query={asked.query} failure="The answers could not be loaded.">
      {() =>
        view === 'table' ? (
          <ResponseTable
            form={form}
            asked={asked}
            canEdit={Boolean(update)}
            openId={detail}
            choice={choice}
          />
        ) : (
          <SummaryView form={form} asked={asked} choice={choice} />
        )
      }
    </QueryView>
  )
}
