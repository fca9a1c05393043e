/*
 * Renders the detail page of one bulk run from what RunList hands it: the run, or undefined, and
 * the query of the whole list. The header offers to end the run while it is running, and to
 * download its documents once at least one is made. Below come the progress, the rows that failed,
 * if there are some, and the table of documents. Only the failures and the documents are loaded
 * separately, by the id or the record of the run.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, CircleStop, Download, FileQuestionMark } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { plural } from '#lib/text.ts'
import { DocumentTable } from '../documents/DocumentList.tsx'
import { downloadDocuments } from '../documents/downloadDocuments.ts'
import { documents } from '../records/documents.ts'
import { type BulkRun, cancelRun, failedRows } from '../records/runs.ts'
import { RunStatus, runProgress } from './RunList.tsx'

interface RunViewProps {
  /**
   * Undefined both while the list loads and when no run has the id. QueryView covers the loading,
   * so "This run isn’t here" shows only after that.
   */
  run: BulkRun | undefined
  /**
   * The state of the list in which the run was looked up. Its data isn't used here, only whether
   * it loads or has failed.
   */
  query: QueryState<BulkRun[]>
  onBack: () => void
}

/** One run: how far it is, what it made and what it couldn't make. */
export function RunView({ run, query, onBack }: RunViewProps) {
  // Covers the download alone; ending the run doesn't set it.
  const [busy, start] = useBusy()
  return (
    <QueryView query={query} failure="The run could not be loaded.">
      {() =>
        run ? (
          <>
            <header className="flex shrink-0 flex-wrap items-center gap-3">
              <IconButton icon={ChevronLeft} size="icon-sm" label="All runs" onClick={onBack} />
              <div className="min-w-0 flex-1 basis-52">
                <h2 dir="auto" className="truncate font-semibold text-base">
                  {run.template_title}
                </h2>
                <p className="truncate text-muted-foreground text-xs">{run.source_filename}</p>
              </div>
              <RunStatus run={run} />
              {run.status === 'running' && (
                <Button size="sm" variant="outline" onClick={() => void cancelRun(run.id)}>
                  <CircleStop aria-hidden /> End it
                </Button>
              )}
              {run.succeeded_rows > 0 && (
                <Button
                  size="sm"
                  busy={busy}
                  onClick={() =>
                    start(async () => {
                      // The documents are looked up at the click, so a download during a running
                      // run takes those that exist by then, and a later one can bring more.
                      const wish = { only: { bulk_run_id: run.id } }
                      await downloadDocuments(await documents.readWished(run.workspace_id, wish))
                    })
                  }
                >
                  <Download aria-hidden /> Download all
                </Button>
              )}
            </header>
            <Progress
              value={runProgress(run)}
              label={`${run.succeeded_rows + run.failed_rows} of ${plural(run.total_rows, 'row')}`}
              className="shrink-0 text-xs"
            />
            {run.failed_rows > 0 && <Failures run={run} />}
            <DocumentTable runId={run.id} />
          </>
        ) : (
          <EmptyState
            icon={FileQuestionMark}
            title="This run isn’t here"
            description="It may have been deleted, or its documents are closed to you."
            actionLabel="All runs"
            onAction={onBack}
          />
        )
      }
    </QueryView>
  )
}

/**
 * Mounted only when failed_rows is above 0, so a run without failures never asks for them.
 */
function Failures({ run }: { run: BulkRun }) {
  // The title counts from the run itself, the lines come from this query. Until it has answered,
  // the notice stands with its number and an empty list.
  const { data = [] } = useQuery(failedRows(run))
  return (
    <Notice tone="warning" title={`${plural(run.failed_rows, 'document')} could not be made`}>
      <ul className="max-h-32 overflow-y-auto">
        {data.map(({ id, row_index, document_title, error_message }) => (
          <li key={id}>
            Row {row_index}, {document_title}: {error_message}
          </li>
        ))}
      </ul>
    </Notice>
  )
}
