/*
 * Shows the summary of a form's answers and exports that same view as a PDF. The form's counts are
 * looked up by id in the list from useForms. Zero answers give an empty state, otherwise there is
 * a heading with pills and one QuestionSummary for each asked question. A removed question is
 * passed on as a copy with a marked title, so the original stays unchanged. The ref ties screen
 * and export together, since the PDF is made from the element it holds.
 */
import { FileDown, Inbox } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Form, useForms } from '../records/forms.ts'
import type { AskedQuestions } from '../records/responses.ts'
import { exportSummaryPdf } from './exportSummaryPdf.ts'
import { QuestionSummary } from './QuestionSummary.tsx'
import { StatPill } from './StatPill.tsx'

interface SummaryViewProps {
  form: Form
  asked: AskedQuestions
  /**
   * Stands in the toolbar, outside the exported element, so it does not get into the PDF.
   */
  choice: ReactNode
}

/** All answers together, question by question. */
export function SummaryView({ form, asked, choice }: SummaryViewProps) {
  // Null while the empty state is shown, because the element it belongs to is not drawn then. That
  // is why save checks it first.
  const area = useRef<HTMLDivElement>(null)
  const { figure } = useNotation()
  const { forms } = useForms()
  // Undefined when the list does not hold this form. The pills are then left out, but the
  // questions are still drawn, because only a count of exactly 0 leads to the empty state.
  const counted = forms.find(({ id }) => id === form.id)
  const save = async () => {
    if (!area.current) return
    try {
      // Awaited inside the try, so that a failure at any step of the export ends in the message
      // below and not in an unhandled rejection.
      await exportSummaryPdf(area.current, form.title)
    } catch (error) {
      console.error('PDF export failed:', error)
      toast.error('The PDF could not be made.', { description: 'Try it with fewer questions.' })
    }
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto py-5">
      <Toolbar className="px-6">
        {choice}
        <Button variant="outline" className="ml-auto" onClick={save}>
          <FileDown aria-hidden /> Export as PDF
        </Button>
      </Toolbar>
      {counted?.responseCount === 0 ? (
        <EmptyState icon={Inbox} title="No answers yet" />
      ) : (
        <div ref={area} className="mx-auto flex max-w-204 flex-col gap-4 bg-background p-6">
          <header>
            <h3 className="font-semibold text-xl">{form.title}</h3>
            {counted && (
              <p className="mt-2 flex flex-wrap gap-2">
                <StatPill label="Answers" value={figure(counted.responseCount)} />
                <StatPill label="Views" value={figure(counted.viewCount)} />
                <StatPill label="Come to the end" value={`${counted.completionRate}%`} />
              </p>
            )}
          </header>
          {asked.questions.map((question, position) => (
            <QuestionSummary
              key={question.id}
              formId={form.id}
              question={
                asked.isRemoved(question)
                  ? { ...question, title: `${question.title || 'Untitled'} (removed)` }
                  : question
              }
              position={position}
              versions={asked.versionsOf(question.id)}
            />
          ))}
        </div>
      )}
    </div>
  )
}
