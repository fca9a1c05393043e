import { ArrowLeft, SearchX } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { FinanceHeading } from '../kit/states.tsx'
import { BooksCheck } from './BooksCheck.tsx'
import { ReportLoading } from './kit/reportStates.tsx'
import { reports, reportsByGroup } from './reportList.ts'

/** All reports; the address names the one that is open. */
export default function ReportsHub() {
  const { detail } = useFrame()
  const [key] = detail.split('/')
  const report = reports.find((each) => each.key === key)
  if (!report) return <ReportChoice />
  const { screen: Screen, label, description } = report
  return (
    <>
      <div className="flex flex-col gap-1">
        <Link
          to="/fiscora/reports"
          className="finger-room flex w-fit items-center gap-1 rounded-sm text-muted-foreground text-xs hover:text-foreground"
        >
          <ArrowLeft aria-hidden className="size-3.5" />
          Reports
        </Link>
        <FinanceHeading title={label} description={description} />
      </div>
      <Suspense fallback={<ReportLoading />}>
        <Screen key={report.key} />
      </Suspense>
    </>
  )
}

function ReportChoice() {
  const [search, setSearch] = useState('')
  const groups = reportsByGroup
    .map(({ group, reports }) => ({
      group,
      reports: reports.filter(({ label, description }) =>
        matchesSearch(search, [group, label, description]),
      ),
    }))
    .filter(({ reports }) => reports.length > 0)
  return (
    <>
      <FinanceHeading
        title="Reports"
        description="Every figure leads to the entries behind it."
        actions={
          <>
            <BooksCheck />
            <SearchField label="Search reports" value={search} onValueChange={setSearch} />
          </>
        }
      />
      {groups.length === 0 && (
        <EmptyState icon={SearchX} title="No report of this name" description="Try another word." />
      )}
      {groups.map(({ group, reports }) => (
        <Section key={group} title={group}>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-2">
            {reports.map(({ key, label, description, icon: Icon, screen }) => (
              <li key={key}>
                <Link
                  to={`/fiscora/reports/${key}`}
                  onPointerEnter={() => screen.preload()}
                  className="flex h-full gap-3 rounded-lg border bg-card p-3 transition-colors hover:border-input/60 hover:bg-muted"
                >
                  <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" />
                  <span className="min-w-0">
                    <span className="block truncate font-medium">{label}</span>
                    <span className="block text-muted-foreground text-xs">{description}</span>
                  </span>
                </Link>
              </li>
            ))}
          </ul>
        </Section>
      ))}
    </>
  )
}
