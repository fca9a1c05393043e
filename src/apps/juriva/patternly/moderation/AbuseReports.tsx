/*
 * Lists reports about published templates and lets a moderator answer each one. Every report keeps
 * its own notes, which go along with whatever status is set. An open report can be dismissed, or
 * resolved, which for a template that is still listed means withdrawing it first. An answered
 * report shrinks to a single action that opens it again.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { reportCategories } from '../market/reportCategories.ts'
import { withdrawListing } from '../records/market.ts'
import { type AbuseReport, abuseReports, resolveReport } from './records.ts'

/** What people say is wrong with published templates. */
export function AbuseReports() {
  const query = useQuery(abuseReports)
  return (
    <QueryView
      query={query}
      failure="The reports could not be loaded."
      empty={<EmptyState icon={CircleCheck} title="No reports" />}
    >
      {(reports) => (
        <ul className="flex max-w-3xl flex-col gap-3">
          {reports.map((report) => (
            <li key={report.id}>
              <Report report={report} />
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  )
}

/**
 * The button for resolving depends on is_listed: a listed template is taken down after a
 * confirmation, while for one that is already off the marketplace only the report changes.
 */
function Report({ report }: { report: AbuseReport }) {
  const { moment } = useNotation()
  // Starts from the stored notes, or empty if there are none, and is read only when the card
  // mounts. Opening a report again sends these notes along, so they aren't lost by it.
  const [notes, setNotes] = useState(report.resolution_notes ?? '')
  // Any status other than open counts as answered, so dismissed and resolved reports look the same
  // here: a neutral badge and the button to open them again.
  const isOpen = report.status === 'open'
  // Finds the label for the stored value, so misleading reads as Wrong or misleading. A value that
  // isn't in the list gives undefined, and the badge of an open report is then blank.
  const category = reportCategories.find(({ value }) => value === report.category)?.label
  return (
    <Card className="flex flex-col gap-3">
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <h3 dir="auto" className="font-medium">
            {report.title}
          </h3>
          <p className="text-muted-foreground text-xs">
            {report.publisher} · {moment(report.created_at)}
          </p>
        </div>
        <Badge tone={isOpen ? 'warning' : 'neutral'}>
          {isOpen ? (category ?? '') : 'Answered'}
        </Badge>
      </div>
      <p className="whitespace-pre-line">{report.reason}</p>
      {report.details && (
        <p className="whitespace-pre-line text-muted-foreground">{report.details}</p>
      )}
      {isOpen ? (
        <>
          <Field label="Notes" optional>
            <Textarea rows={2} value={notes} onChange={({ target }) => setNotes(target.value)} />
          </Field>
          <div className="flex flex-wrap gap-2">
            <Button
              size="sm"
              variant="outline"
              onClick={() => void resolveReport(report.id, 'dismissed', notes)}
            >
              Nothing wrong
            </Button>
            {report.is_listed ? (
              <Button
                size="sm"
                variant="destructive"
                onClick={async () => {
                  // Withdrawing affects a listing that others can see, so it is the one action
                  // here that asks first; the others just set a status that can be changed again.
                  const isSure = await confirm({
                    title: `Take “${report.title}” off the marketplace?`,
                    confirmLabel: 'Take off',
                    destructive: true,
                  })
                  // Declining leaves both the listing and the report as they were.
                  if (!isSure) return
                  // It is only answered once nobody can buy it any more.
                  await withdrawListing(report.template_id)
                  // If withdrawing throws, this line isn't reached and the report isn't marked as
                  // resolved, so it can be tried again.
                  await resolveReport(report.id, 'resolved', notes)
                }}
              >
                Take it off
              </Button>
            ) : (
              <Button size="sm" onClick={() => void resolveReport(report.id, 'resolved', notes)}>
                It is off already
              </Button>
            )}
          </div>
        </>
      ) : (
        <Button
          size="sm"
          variant="ghost"
          className="self-start"
          onClick={() => void resolveReport(report.id, 'open', notes)}
        >
          Open again
        </Button>
      )}
    </Card>
  )
}
