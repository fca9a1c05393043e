import { Fragment, type ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { pathOf } from '#lib/jsonParts.ts'
import { capitalize, plural } from '#lib/text.ts'
import type { Question, Refusal } from './asides.ts'
import type { KeptState } from './keptList.ts'

/** What a kept list tells of changes that aren't stored, and what can be done about them. */
export interface Unstored extends Pick<KeptState, 'questions' | 'refusals' | 'failure'> {
  retry: () => unknown
  discard: () => void
  answer: (questions: readonly Question[], isOwn: boolean) => void
  tryAgain: (refusals: readonly Refusal[]) => void
  giveUp: (refusals: readonly Refusal[]) => void
}

interface AsideNoticesProps {
  /** As `useKeptList` gives it. */
  list: Omit<Unstored, 'failure' | 'retry' | 'discard'>
  /** What people write in it. */
  field?: string
  /** What a record and a field are called, and how a value reads, where the screen knows it better. */
  nameOf?: (rowId: string) => string
  labelOf?: (field: string) => string
  textOf?: (field: string, value: unknown) => string
}

interface KeptNoticesProps extends AsideNoticesProps {
  list: Unstored
}

/** What was written and isn't stored, and why; and the questions whose words stay. */
export function KeptNotices({ list, field = 'field', ...reading }: KeptNoticesProps) {
  return (
    <div className="[&_p]:m-0">
      {list.failure && (
        <Notice
          tone="destructive"
          title={`Some ${field}s aren’t saved`}
          className="rounded-none"
          actions={
            <>
              <Button size="sm" variant="ghost" onClick={list.discard}>
                Discard
              </Button>
              <Button size="sm" variant="outline" onClick={list.retry}>
                Try again
              </Button>
            </>
          }
        >
          {list.failure}
        </Notice>
      )}
      <AsideNotices list={list} field={field} {...reading} />
    </div>
  )
}

/** What waits for its author, whatever the connection does. */
export function AsideNotices({
  list,
  field = 'field',
  nameOf,
  labelOf = usualLabel,
  textOf = usualText,
}: AsideNoticesProps) {
  const { questions, refusals } = list
  return (
    <>
      {refusals.length > 0 && (
        <Asides
          tone="destructive"
          title={`${capitalize(plural(refusals.length, 'change'))} could not be saved.`}
          items={refusals}
          answers={[
            ['Discard', list.giveUp],
            ['Try again', list.tryAgain],
          ]}
          rowOf={({ changeId, rowId, name, count, reason, words }) => ({
            key: changeId,
            name: nameOf?.(rowId) ?? name,
            more: count > 1 && ` and ${counted(count - 1, `other ${field}`)}`,
            text: (
              <>
                {reason}
                {words && <Value label="Yours" text={words} />}
              </>
            ),
          })}
        />
      )}
      {questions.length > 0 && (
        <Asides
          tone="warning"
          title="Somebody else was here, too. What you wrote isn’t saved until you choose."
          items={questions}
          answers={[
            [(one) => (one?.isDeleted ? 'Let it go' : 'Keep theirs'), theirs(list)],
            [(one) => (one?.isDeleted ? 'Put it back' : 'Keep mine'), mine(list)],
          ]}
          rowOf={(question) => {
            const { changeId, rowId, name, isDeleted } = question
            // The lasting keys of options go along with their texts, and say nothing to people.
            const fields = question.fields.filter(({ field }) => !field.endsWith('Keys'))
            return {
              key: `${changeId} ${rowId} ${fields[0]?.field}`,
              name: nameOf?.(rowId) ?? name,
              more:
                fields.length > 0 && ` · ${fields.map(({ field }) => labelOf(field)).join(', ')}`,
              text: isDeleted
                ? 'Somebody deleted it while you wrote in it.'
                : fields.map(({ field, own, theirs }) => (
                    <Fragment key={field}>
                      {own !== undefined && <Value label="Yours" text={textOf(field, own)} />}
                      <Value label="Theirs" text={textOf(field, theirs)} />
                    </Fragment>
                  )),
            }
          }}
        />
      )}
    </>
  )
}

const theirs = (list: AsideNoticesProps['list']) => (all: readonly Question[]) =>
  list.answer(all, false)
const mine = (list: AsideNoticesProps['list']) => (all: readonly Question[]) =>
  list.answer(all, true)

const Value = ({ label, text }: { label: string; text: string }) => (
  <span className="line-clamp-3">
    {label}: {text ? `“${text}”` : 'nothing'}
  </span>
)

type Answer<Item> = [
  label: string | ((item?: Item) => string),
  give: (items: readonly Item[]) => void,
]

interface AsidesProps<Item> {
  tone: 'destructive' | 'warning'
  title: string
  items: readonly Item[]
  answers: readonly Answer<Item>[]
  rowOf: (item: Item) => { key: string; name: string; more: ReactNode; text: ReactNode }
}

/** So many are read one by one; the others are answered together. */
const most = 50

/** One line for each of them, with its own answer; where there are several, also one for all. */
function Asides<Item>({ tone, title, items, answers, rowOf }: AsidesProps<Item>) {
  const buttons = (chosen: readonly Item[], about: string) => (
    <div className="flex shrink-0 gap-1">
      {answers.map(([label, give], i) => {
        const text =
          typeof label === 'string' ? label : label(chosen.length === 1 ? chosen[0] : undefined)
        return (
          <Button
            key={text}
            size="sm"
            variant={i === 0 ? 'ghost' : 'outline'}
            aria-label={`${text}: ${about}`}
            onClick={() => give(chosen)}
          >
            {text}
          </Button>
        )
      })}
    </div>
  )
  return (
    <Notice tone={tone} title={title} className="rounded-none">
      <ul className="mt-1 max-h-80 divide-y overflow-auto">
        {items.slice(0, most).map((item) => {
          const { key, name, more, text } = rowOf(item)
          return (
            <li key={key} className="flex flex-wrap items-end justify-end gap-2 py-2">
              <div className="min-w-0 flex-[1_1_15rem] break-words">
                <p className="text-foreground">
                  {name}
                  {more}
                </p>
                {text}
              </div>
              {buttons([item], name)}
            </li>
          )
        })}
        {items.length > most && <li className="py-2">and {items.length - most} more</li>}
      </ul>
      {items.length > 1 && (
        <div className="flex items-center justify-end gap-2 border-t pt-2">
          All {items.length}: {buttons(items, 'all')}
        </div>
      )}
    </Notice>
  )
}

/** "contact_name" reads as "Contact name", and "elements.<id>.text" as "Text". */
const usualLabel = (field: string) => {
  const words = pathOf(field).filter((part) => !/^[\da-f-]{36}$/.test(part))
  return capitalize(
    words
      .at(-1)!
      .replace(/_(id|at)$/, '')
      .replaceAll('_', ' '),
  )
}

/** What stands in a field, as far as it can be read: an id says nothing. */
function usualText(field: string, value: unknown): string {
  if (value === null || value === undefined) return ''
  if (Array.isArray(value) && value.every((one) => typeof one === 'string')) return value.join(', ')
  if (field.endsWith('_id') || typeof value === 'object') return 'something else'
  const text = String(value)
  return text.length > 300 ? `${text.slice(0, 300)}…` : text
}
