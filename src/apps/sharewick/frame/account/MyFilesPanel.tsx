import { FileText } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { openCompanyFile } from '../../parts/openFile.ts'
import { AccountPanel } from './AccountPanel.tsx'
import { companyNameIn, type NamedCompany } from './companyNames.ts'
import { useMyFiles } from './useMyFiles.ts'

export function MyFilesPanel({ companies }: { companies: readonly NamedCompany[] }) {
  const { query } = useMyFiles(companies.map(({ id }) => id))
  return (
    <AccountPanel
      title="My Files"
      description="Documents you uploaded, across every company. The company's Data Room keeps the full library."
    >
      <QueryView
        query={query}
        loading={<ListSkeleton items={4} />}
        empty={
          <EmptyHint
            icon={FileText}
            title="No files yet"
            hint="Files you upload to any company's Data Room will show up here."
          />
        }
        failure="Your files could not be loaded."
      >
        {(files) => (
          <ul className="divide-y rounded-lg border bg-card">
            {files.map(({ id, title, company_id, file_size, file_url, created_at }) => (
              <li key={id} className="group flex items-center gap-3 px-4 py-2.5">
                <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{title}</p>
                  <p className="text-muted-foreground text-xs">
                    {companyNameIn(companies, company_id)} · {formatFileSize(file_size ?? 0)} ·{' '}
                    {timeAgo(created_at, new Date())}
                  </p>
                </div>
                {file_url && (
                  <Button
                    variant="outline"
                    size="sm"
                    aria-label={`Open ${title}`}
                    onClick={() => openCompanyFile(file_url)}
                    className="not-group-hover:out-of-sight"
                  >
                    Open
                  </Button>
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </AccountPanel>
  )
}
