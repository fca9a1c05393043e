import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { periodLabels } from '#lib/signing/periods.ts'
import { auditReportSections, auditReportTypes } from '#lib/signing/reports/auditReport.ts'
import { readReportSettings } from '#lib/signing/reports/makeReport.ts'
import { ReportControls } from './ReportControls.tsx'

const periods = [
  ...(['last_month', '7d', '30d', '90d'] as const).map((value) => ({
    value,
    label: periodLabels[value],
  })),
  { value: 'custom' as const, label: 'Custom' },
]
const types = auditReportTypes.map(({ id, label, description }) => ({
  value: id,
  label,
  description,
}))

/** Reports of single events and signatures, for whoever has to check them. */
export function AuditReports({ workspaceId }: { workspaceId: string }) {
  const [settings, setSettings] = useState(() =>
    readReportSettings({
      sections: auditReportSections.filter(({ isOn }) => isOn).map(({ id }) => id),
    }),
  )
  const { sections } = settings
  return (
    <div className="grid items-start gap-7 lg:grid-cols-[minmax(0,1fr)_22rem]">
      <div className="flex flex-col gap-7">
        <Section title="Type">
          <OptionCardPicker
            aria-label="Type"
            options={types}
            value={settings.type as (typeof types)[number]['value']}
            onChange={(type) => setSettings({ ...settings, type })}
          />
        </Section>
        <Section title="Sections">
          <Card className="grid grid-cols-2 gap-x-8 gap-y-4">
            {auditReportSections.map(({ id, label, description }) => (
              <Switch
                key={id}
                label={label}
                description={description}
                checked={sections.includes(id)}
                onCheckedChange={(isOn) =>
                  setSettings({
                    ...settings,
                    sections: isOn ? [...sections, id] : sections.filter((one) => one !== id),
                  })
                }
              />
            ))}
          </Card>
        </Section>
      </div>
      <Card>
        <ReportControls
          workspaceId={workspaceId}
          report={{
            name: types.find(({ value }) => value === settings.type)?.label ?? 'Audit report',
            kind: 'audit',
          }}
          settings={settings}
          onChange={(change) => setSettings({ ...settings, ...change })}
          periods={periods}
          isReady={sections.length > 0}
        />
      </Card>
    </div>
  )
}
