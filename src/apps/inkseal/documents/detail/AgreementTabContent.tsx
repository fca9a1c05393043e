import { TabPanel } from '#core/ui/Tabs.tsx'
import type { useAgreementAudit } from '../../records/audit.ts'
import type { DocumentRow } from '../../records/documents.ts'
import type { useSignerEvents } from '../../records/signerEvents.ts'
import type { Signer } from '../../records/signers.ts'
import { AgreementActivityTab } from './AgreementActivityTab.tsx'
import { AgreementCommentsTab } from './AgreementCommentsTab.tsx'
import type { DetailTab } from './AgreementDetailTabs.tsx'
import { AgreementFieldsTab } from './AgreementFieldsTab.tsx'
import { AgreementOverview } from './AgreementOverview.tsx'
import { AgreementSettingsTab } from './AgreementSettingsTab.tsx'
import { AgreementSigners } from './AgreementSigners.tsx'
import { CertificateTab } from './CertificateTab.tsx'
import { TabErrorBoundary } from './TabErrorBoundary.tsx'

export interface TabProps {
  agreement: DocumentRow
  signers: Signer[]
  /** Those whose turn it is. */
  current: readonly Signer[]
  audit: ReturnType<typeof useAgreementAudit>
  engagement: ReturnType<typeof useSignerEvents>
  isReminding: boolean
  /** One signer, or without an id everyone whose turn it is. */
  onRemind: (signerId?: string) => Promise<void>
  onEditFields?: (id: string) => void
  /** Tells the others that something is being changed here. */
  onEditing: (isEditing: boolean) => void
}

const views = {
  overview: AgreementOverview,
  signers: AgreementSigners,
  fields: AgreementFieldsTab,
  activity: AgreementActivityTab,
  comments: AgreementCommentsTab,
  settings: AgreementSettingsTab,
  certificate: CertificateTab,
}

export function AgreementTabContent({ tab, ...props }: TabProps & { tab: DetailTab }) {
  const View = views[tab]
  return (
    <TabPanel
      key={tab}
      value={tab}
      aria-labelledby={`tab-${tab}`}
      className="-mx-6 animate-rise overflow-y-auto px-6 pb-6 max-md:-mx-4 max-md:px-4"
    >
      <TabErrorBoundary>
        <View {...props} />
      </TabErrorBoundary>
    </TabPanel>
  )
}
