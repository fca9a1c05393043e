/*
 * Gathers what a team can present about its treatment of candidates: a list of statements, two
 * exports and the log. Four statements are fixed, and the one about deletion follows the workspace
 * settings, so the list waits for their query. The exports and the log stand outside that query
 * and do not depend on it.
 */
import { CircleCheck, CircleDashed, FileDown } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useExamoraExport } from '../parts/exports.ts'
import { useExamora } from '../parts/useExamora.ts'
import { candidates } from '../records/candidates.ts'
import { results } from '../records/results.ts'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'
import { ComplianceLog } from './ComplianceLog.tsx'

/** What the team has to show when somebody asks how candidates are treated. */
export default function ComplianceCenter() {
  const { workspaceId } = useExamora()
  // Opens a view of the frame by its path, here the retention settings that the last statement is
  // about.
  const { open } = useFrame()
  const { query } = useExamoraSettings()
  const { exportCandidates, exportResults } = useExamoraExport()
  // Each report carries its own `make`, so the cards below can be drawn from one loop. A further
  // report needs just another entry with a name of its own, because the name is the React key.
  const reports = [
    {
      name: 'All candidates',
      description: 'Everybody whose data is stored, with status and notes',
      format: 'XLSX',
      // Reads the candidates at the click, not when the page is drawn, so the file has the data of
      // that moment. The empty object sets no wishes, and the rows go to the export as they come.
      make: async () => exportCandidates(await candidates.readWished(workspaceId, {}), 'xlsx'),
    },
    {
      name: 'All results',
      description: 'Every score with its verdict and day',
      format: 'XLSX',
      make: async () => exportResults(await results.readWished(workspaceId, {}), 'xlsx'),
    },
  ]
  return (
    <>
      <QueryView query={query}>
        {(settings) => (
          <Card className="flex flex-col gap-3">
            <h2 className="font-medium">How it stands</h2>
            <Fact isKept>Whoever grades written answers learns no names.</Fact>
            <Fact isKept>People read what is noted about them before they begin.</Fact>
            <Fact isKept>Requests for more time are read by admins alone.</Fact>
            <Fact isKept>No rule and no model turns anybody down.</Fact>
            <Fact isKept={settings.autoDeleteExpired}>
              {settings.autoDeleteExpired
                ? `Candidates are deleted ${settings.retentionDays} days after the last thing that happened to them.`
                : 'Candidates are kept until somebody deletes them.'}
            </Fact>
            <Button
              variant="outline"
              className="self-start"
              onClick={() => open('settings/retention')}
            >
              Data retention
            </Button>
          </Card>
        )}
      </QueryView>
      {reports.map(({ name, description, format, make }) => (
        <Card key={name} className="flex items-center gap-4">
          <FileDown aria-hidden className="size-5 text-muted-foreground" />
          <span className="min-w-0 flex-1">
            <span className="font-medium">{name}</span>
            <span className="block text-muted-foreground">
              {description} · {format}
            </span>
          </span>
          <Button variant="outline" onClick={make}>
            Generate
          </Button>
        </Card>
      ))}
      <ComplianceLog />
    </>
  )
}

/**
 * The icon's label says "Kept" or "Open", so the state does not rest on colour and shape alone.
 * The children have to be one string, which is why the sentence with the number of days is built
 * as a template.
 */
const Fact = ({ isKept, children }: { isKept: boolean; children: string }) => (
  <p className="flex items-center gap-2">
    {isKept ? (
      <CircleCheck aria-label="Kept" className="size-4 text-success" />
    ) : (
      <CircleDashed aria-label="Open" className="size-4 text-warning" />
    )}
    {children}
  </p>
)
