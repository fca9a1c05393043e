/*
 * Shows a short list of accessibility criteria with a verdict for each. One number is read from
 * the database, the count of picture questions without a description, and it decides the verdict
 * and wording of the first criterion. The other criteria are fixed text. The count travels from
 * the query through `QueryView` into `checksFor`, which builds the list anew for each render.
 */
import { useQuery } from '@tanstack/react-query'
import { Lightbulb } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge, StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'

/** How many questions show a picture that nobody has described. */
const undescribedIn = (workspaceId: string) =>
  tableQuery({
    key: ['examora-undescribed-pictures', workspaceId],
    tables: ['examora_questions'],
    enabled: Boolean(workspaceId),
    // Asks for the exact count with `head`, so no rows are transferred. A question counts if its
    // type is `image_based`, its image is not empty, and its `alt` is either missing or an empty
    // string. Both cases of `alt` have to be named, because in SQL a comparison with null does not
    // match.
    read: async () => {
      const { count, error } = await supabase
        .from('examora_questions')
        .select('id', { count: 'exact', head: true })
        .eq('workspace_id', workspaceId)
        .eq('type', 'image_based')
        .neq('content->>image', '')
        .or('content->>alt.is.null,content->>alt.eq.')
      // Throwing hands the failure to the query, so that it is not mistaken for a count of 0,
      // which would read as a pass.
      if (error) throw toBackendError(error)
      return count ?? 0
    },
  })

/**
 * `satisfies` checks the shape but keeps the exact keys, so `WcagCheck.status` accepts these three
 * and nothing else.
 */
const statuses = {
  pass: { label: 'Pass', tone: 'success' },
  warning: { label: 'Warning', tone: 'warning' },
  'not-tested': { label: 'Not Tested', tone: 'neutral' },
} satisfies Record<string, { label: string; tone: Tone }>

interface WcagCheck {
  code: string
  name: string
  level: 'A' | 'AA' | 'AAA'
  principle: string
  status: keyof typeof statuses
  description: string
  /**
   * Left out where there is nothing to advise; the card then draws no line with a bulb.
   */
  recommendation?: string
}

/**
 * With 0 undescribed pictures the first check passes and has no `recommendation` key, since
 * spreading `false` adds nothing. With 2 it turns to a warning, its description begins with the
 * number, and the advice is added.
 */
const checksFor = (undescribed: number): WcagCheck[] => [
  {
    code: '1.1.1',
    name: 'Non-text Content',
    level: 'A',
    principle: 'Perceivable',
    status: undescribed > 0 ? 'warning' : 'pass',
    description:
      undescribed > 0
        ? `${plural(undescribed, 'question shows', 'questions show')} a picture without a description.`
        : 'Every picture in your questions has a description.',
    ...(undescribed > 0 && {
      recommendation:
        'Open these questions, in the bank or in their tests, and say what the pictures show.',
    }),
  },
  {
    code: '1.4.4',
    name: 'Resize Text',
    level: 'AA',
    principle: 'Perceivable',
    status: 'pass',
    description: 'Candidates enlarge the test themselves, under “How this page looks”.',
  },
  {
    code: '2.2.1',
    name: 'Timing Adjustable',
    level: 'A',
    principle: 'Operable',
    status: 'pass',
    description:
      'Candidates ask for more time before they begin, and you can add some at any time.',
  },
  {
    code: '3.1.5',
    name: 'Reading Level',
    level: 'AAA',
    principle: 'Understandable',
    status: 'not-tested',
    description: 'Nobody has checked how hard your questions are to read.',
    recommendation: 'Let somebody from outside the field read them.',
  },
]

/** What the candidates' pages owe to people with disabilities, as far as it can be known here. */
export function AccessibilityChecks() {
  const { workspaceId } = useExamora()
  // The result is a plain number, and 0 is a full answer here. `isEmpty` therefore says no to
  // everything, so that the list also appears when no picture lacks a description.
  const query = useQuery(undescribedIn(workspaceId))
  return (
    <QueryView query={query} isEmpty={() => false}>
      {(undescribed) => (
        <ul className="flex flex-col gap-2">
          {checksFor(undescribed).map((check) => (
            <li key={check.code}>
              <Card className="flex flex-col gap-1">
                <header className="flex flex-wrap items-center gap-2">
                  <span className="text-muted-foreground tabular-nums">{check.code}</span>
                  <span className="font-medium">{check.name}</span>
                  <Badge tone="outline">Level {check.level}</Badge>
                  <StatusBadge tone={statuses[check.status].tone}>
                    {statuses[check.status].label}
                  </StatusBadge>
                  <span className="ml-auto text-muted-foreground text-xs">{check.principle}</span>
                </header>
                <p className="text-muted-foreground">{check.description}</p>
                {check.recommendation && (
                  <p className="flex items-center gap-1.5">
                    <Lightbulb aria-hidden className="size-4 text-warning" />
                    {check.recommendation}
                  </p>
                )}
              </Card>
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  )
}
