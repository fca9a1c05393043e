/*
 * Lists the responses to a form, with search, filter, sorting, export and deletion, and opens one
 * of them in a side pane. Search text, kind and sort order are gathered into one wish, which
 * drives both the pages read from the database and the full export, so the file follows what the
 * list shows. Which answer is open is not held in state: opening a row changes the address, and
 * the address comes back as openId. Cells, pane and export all read an answer through askedIn,
 * with the questions of its own version.
 */
import { FileDown, Inbox, Monitor, SearchX, Smartphone, Tablet, Trash2 } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useTableLook } from '#core/frame/useTableLook.ts'
import { personColor } from '#core/talk/personColor.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { inOrder } from '#core/ui/columnLook.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { answerTo } from '#lib/forms/respondentName.ts'
import { readObject } from '#lib/read.ts'
import { capitalize, fileNamePart } from '#lib/text.ts'
import type { Form } from '../records/forms.ts'
import {
  type AskedQuestions,
  type FormResponse,
  removeAnswers,
  responses,
} from '../records/responses.ts'
import { AnswerCell } from './AnswerCell.tsx'
import { exportResponsesCsv, type ResponseColumn } from './exportResponses.ts'
import { ResponsePane } from './ResponsePane.tsx'

interface ResponseTableProps {
  form: Form
  asked: AskedQuestions
  /**
   * Opens the delete command for chosen rows and is passed on to the pane for its own buttons.
   */
  canEdit: boolean
  /** The answer that the address names. */
  openId: string
  choice: ReactNode
}

/**
 * Keyed in lower case; a desktop or an unknown device gets the monitor icon.
 */
const devices = { mobile: Smartphone, tablet: Tablet }

/** The list is longer than what is read at a time, so the database sorts it. */
const sortedBy: Record<string, string> = {
  respondent: 'respondent',
  response_type: 'partial',
  device_type: 'device',
}

const kinds = [
  { value: 'all', label: 'All answers' },
  { value: 'complete', label: 'Completed' },
  { value: 'partial', label: 'Partial' },
] as const

/** One line for everybody who answered. */
export function ResponseTable({ form, asked, canEdit, openId, choice }: ResponseTableProps) {
  const { open } = useFrame()
  const { moment } = useNotation()
  const [search, setSearch] = useState('')
  // The field follows each keystroke, while the query waits for this settled text.
  const settled = useSettled(search)
  const [kind, setKind] = useState<(typeof kinds)[number]['value']>('all')
  // Remembered for each form by itself, since the columns depend on that form's questions. The
  // newest answers come first until another order is chosen.
  const look = useTableLook(`inquira-answers-${form.id}`, {
    column: 'response_time',
    direction: 'desc',
  })
  const { column, direction } = look.defaultSort
  // Memoized so that the query gets a new wish only when one of its parts has changed. A column
  // without an entry in sortedBy, such as response_time, is sorted by submitted_at. For kind,
  // 'all' adds no filter, 'partial' gives { partial: true } and 'complete' gives { partial: false
  // }.
  const wish = useMemo(
    () => ({
      sort: { column: sortedBy[column] ?? 'submitted_at', direction },
      search: { text: settled, columns: ['respondent', 'email'] },
      ...(kind !== 'all' && { only: { partial: kind === 'partial' } }),
    }),
    [settled, kind, column, direction],
  )
  // readOn is there only while more can be read, and the button below the table hangs on it.
  const { query, readOn } = responses.usePages(form.id, wish)
  const { questions, isRemoved, askedIn } = asked

  // Four fixed columns come first, then one for each question, removed ones included and marked as
  // such. Question columns have no sort, because the database sorts the list and sortedBy has no
  // column for them.
  const columns = useMemo((): Column<FormResponse>[] => {
    return [
      {
        id: 'respondent',
        header: 'Respondent',
        width: 200,
        sort: ({ respondent }) => respondent,
        // Spreading the name splits it by whole characters, so one made of two code units, such as
        // an emoji, is not cut in half. A nameless respondent gets a question mark.
        cell: ({ respondent }) => (
          <span className="flex min-w-0 items-center gap-2">
            <span
              aria-hidden
              className="grid size-6 shrink-0 place-items-center rounded-full text-white text-xs"
              style={{ background: personColor(respondent) }}
            >
              {respondent === '—' ? '?' : [...respondent][0]?.toUpperCase()}
            </span>
            <span className="truncate">{respondent}</span>
          </span>
        ),
      },
      {
        id: 'response_time',
        header: 'Response time',
        width: 170,
        sort: ({ submitted_at }) => submitted_at,
        cell: ({ submitted_at }) => moment(submitted_at),
      },
      {
        id: 'response_type',
        header: 'Type',
        width: 110,
        // Completed counts as 0 and partial as 1, the order in which the database sorts the
        // boolean too.
        sort: ({ partial }) => Number(partial),
        cell: ({ partial }) =>
          partial ? <Badge tone="warning">Partial</Badge> : <Badge tone="success">Completed</Badge>,
      },
      {
        id: 'device_type',
        header: 'Device',
        width: 110,
        sort: ({ device }) => device,
        cell: ({ device }) => {
          // An answer without a device counts as desktop. 'Mobile' and 'mobile' find the same icon
          // and both read 'Mobile'.
          const name = (device || 'desktop').toLowerCase()
          const Icon = devices[name as keyof typeof devices] ?? Monitor
          return (
            <span className="flex items-center gap-1.5">
              <Icon aria-hidden className="size-3.5 text-muted-foreground" />
              {capitalize(name)}
            </span>
          )
        },
      },
      ...questions.map(
        (question): Column<FormResponse> => ({
          id: question.id,
          header: (question.title || 'Untitled') + (isRemoved(question) ? ' (removed)' : ''),
          minWidth: 150,
          cell: ({ answers, version_id }) => {
            // The question is taken as this answer's version had it, and as it stands in the
            // column only if that version lacks it. A question that was a text and later became a
            // dropdown so still shows its old answers as text.
            const own = askedIn(version_id).find(({ id }) => id === question.id) ?? question
            return (
              <AnswerCell
                value={answerTo(readObject(answers), own)}
                type={own.type}
                question={own}
              />
            )
          },
        }),
      ),
    ]
  }, [questions, isRemoved, askedIn, moment])

  // Gives the export the columns in the order and visibility set for the table. Question columns
  // are marked, so that the export can tell them from the four fixed ones.
  const fileColumns = (): ResponseColumn[] => {
    const isQuestion = new Set(questions.map(({ id }) => id))
    return inOrder(columns, look.look).map(({ id, header }) => ({
      id,
      label: header,
      visible: !look.look.hidden?.includes(id),
      ...(isQuestion.has(id) && { type: 'question' as const }),
    }))
  }
  // A title from which no usable file name is left gives 'form-answers'.
  const fileName = `${fileNamePart(form.title) || 'form'}-answers`
  /** All that the list would show in the end, and not only what was read so far. */
  const save: Command = {
    id: 'responses.export',
    label: 'Export as CSV',
    icon: FileDown,
    // Reads by the same wish as the list, so the file has the same filter and order.
    run: async () =>
      exportResponsesCsv(
        await responses.readWished(form.id, wish),
        fileColumns(),
        askedIn,
        fileName,
      ),
  }
  useCommands([save])
  const selectionCommands = (chosen: FormResponse[]): Command[] => [
    {
      id: 'responses.exportChosen',
      label: 'Export',
      icon: FileDown,
      // The chosen rows are already at hand, so nothing is read again.
      run: () => exportResponsesCsv(chosen, fileColumns(), askedIn, fileName),
    },
    {
      id: 'responses.delete',
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: canEdit,
      run: async () => {
        // The title names how many answers go, and nothing is removed unless this is confirmed.
        const isSure = await confirm({
          title: `Delete ${counted(chosen.length, 'answer')}?`,
          description: 'Their files are deleted as well. This can’t be taken back.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (isSure) await removeAnswers(chosen)
      },
    },
  ]
  // Sought among the rows read so far under the present filter, so the pane also closes when a
  // search drops its answer from the list.
  const opened = query.data?.find(({ id }) => id === openId)

  // The empty list tells a search or filter without a match from a form that has no answers yet.
  // The pane is keyed by the answer's id, so opening another one mounts it afresh and carries
  // nothing over.
  return (
    <div className="flex min-h-0 flex-1">
      <Page className="min-w-0 flex-1">
        <Toolbar>
          {choice}
          <SearchField label="Search by name or email" value={search} onValueChange={setSearch} />
          <Select
            aria-label="Which answers"
            options={[...kinds]}
            value={kind}
            onValueChange={setKind}
            className="w-36"
          />
          <CommandButton command={save} className="ml-auto" />
        </Toolbar>
        <DataTable
          label="Answers"
          columns={columns}
          rows={query.data}
          query={query}
          rowId={({ id }) => id}
          fill
          {...look}
          onOpen={({ id }) => open(`forms/${form.id}/responses/${id}`)}
          selectionCommands={selectionCommands}
          empty={
            search || kind !== 'all' ? (
              <EmptyState icon={SearchX} title="No answers found" />
            ) : (
              <EmptyState
                icon={Inbox}
                title="No answers yet"
                description={
                  form.status === 'published'
                    ? 'Send the form’s link to somebody.'
                    : 'They arrive here once the form is published.'
                }
              />
            )
          }
        />
        {readOn && (
          <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
            Show more
          </Button>
        )}
      </Page>
      {opened && (
        <ResponsePane
          key={opened.id}
          response={opened}
          questions={askedIn(opened.version_id)}
          canEdit={canEdit}
          onClose={() => open(`forms/${form.id}/responses`)}
        />
      )}
    </div>
  )
}
