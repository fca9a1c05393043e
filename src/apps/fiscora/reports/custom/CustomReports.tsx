import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { CustomReportBuilder } from './CustomReportBuilder.tsx'
import { customReports, savedReportOf } from './customReports.ts'
import { SavedReports } from './SavedReports.tsx'

/** The saved reports; the address names the one that is open, or "new". */
export default function CustomReports() {
  const { companyId } = useCompanyContext()
  const { detail } = useFrame()
  const { query } = customReports.useList(companyId)
  const id = detail.split('/')[1]
  return (
    <QueryView query={query} isEmpty={() => false} failure="The saved reports could not be loaded.">
      {(rows) => {
        const opened = rows.find((row) => row.id === id)
        return opened || id === 'new' ? (
          <CustomReportBuilder key={id} report={opened && savedReportOf(opened)} />
        ) : (
          <SavedReports rows={rows} />
        )
      }}
    </QueryView>
  )
}
