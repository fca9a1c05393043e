import type { TabProps } from './AgreementTabContent.tsx'
import { AgreementTimeline } from './AgreementTimeline.tsx'
import { CompliancePanel } from './CompliancePanel.tsx'
import { SubTabs } from './SubTabs.tsx'
import { VersionsPanel } from './VersionsPanel.tsx'

export function AgreementActivityTab(props: TabProps) {
  const { agreement, signers, audit } = props
  return (
    <SubTabs
      tabs={[
        {
          slug: 'timeline',
          label: 'Timeline',
          view: () => (
            <AgreementTimeline
              createdBy={agreement.created_by}
              query={audit.query}
              signers={signers}
            />
          ),
        },
        {
          slug: 'versions',
          label: 'Versions',
          view: () => <VersionsPanel agreement={agreement} />,
        },
        {
          slug: 'compliance',
          label: 'Compliance',
          view: () => (
            <CompliancePanel agreement={agreement} signers={signers} audit={audit.entries} />
          ),
        },
      ]}
    />
  )
}
