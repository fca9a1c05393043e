import { PurseloShell } from './frame/PurseloShell.tsx'
import { DealFlowProvider } from './records/DealFlowProvider.tsx'

/** How a fund finds, decides and follows its investments together. */
export default function PurseloContent() {
  return (
    <DealFlowProvider>
      <PurseloShell />
    </DealFlowProvider>
  )
}
