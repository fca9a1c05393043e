/*
 * Lays out the rules for signing, an informative list of roles, and the settings of the audit log.
 * Switches and selects read and store their own values by key, while the amount for dual
 * signatures is wired here because it depends on another setting. The role list changes nothing:
 * it counts colleagues by workspace role and takes the approvers from a separate source.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted } from '#core/ui/notation.ts'
import { useApprovers } from '../records/approvers.ts'
import { useContractFigures } from '../records/figures.ts'
import { NotInForce, SettingRow, SettingSelect, SettingSwitch } from './controls.tsx'
import { useContractSettings } from './useContractSettings.ts'

/**
 * The empty value matches what SettingSelect shows for a setting that has no value, so an unset
 * retention reads as everything being kept. The others are days as text, with years counted as 365
 * days: 7 times 365 is 2555.
 */
const keptFor = [
  { value: '', label: 'Everything is kept' },
  { value: '90', label: '90 days' },
  { value: '180', label: '180 days' },
  { value: '365', label: '1 year' },
  { value: '730', label: '2 years' },
  { value: '2555', label: '7 years' },
]

export default function PermissionSettings() {
  const { getSetting, setSetting, canChange } = useContractSettings()
  // Needed here for the currency shown behind the amount; until the figures arrive the field has
  // no suffix.
  const { data: figures } = useContractFigures()
  const colleagues = useColleagues()
  const approvers = useApprovers()
  // Takes several roles because owners and admins are shown as one line: one owner and two admins
  // give 3.
  const count = (...roles: string[]) => colleagues.filter(({ role }) => roles.includes(role)).length
  // Approvers are not a workspace role and are counted on their own, so the four numbers need not
  // add up to the number of colleagues.
  const roles: [name: string, people: number, description: string][] = [
    ['Admin', count('owner', 'admin'), 'Full access to all features and settings'],
    ['Contract Manager', count('editor'), 'Create, edit, and manage contracts'],
    ['Approver', approvers.length, 'Review and approve/reject contracts, as approval chains say'],
    ['Viewer', count('viewer'), 'Read the contracts that they are asked to approve'],
  ]
  // The amount appears only while dual signature is exactly true. Switching that off hides the row
  // without clearing the stored amount, which is there again when the switch goes back on. The
  // replace in the role list mends the regular plural, so 2 reads people instead of persons.
  return (
    <>
      <SettingList title="Access Control">
        <SettingSwitch
          settingKey="perm.requireApprovalForExecution"
          label="Require Approval for Execution"
          description="Contracts must be approved before they can be executed"
        />
        <SettingSwitch
          settingKey="perm.dualSignature"
          label="Dual Signature Required"
          description="Require two authorized signers for high-value contracts"
        />
        {getSetting('perm.dualSignature') === true && (
          <SettingRow label="High value begins at" description="In the currency of your sums">
            <NumericInput
              className="w-44"
              value={String(getSetting('perm.dualSignatureFrom') ?? '')}
              suffix={figures?.currency}
              disabled={!canChange}
              onChange={(value) => setSetting({ key: 'perm.dualSignatureFrom', value })}
            />
          </SettingRow>
        )}
        <SettingSwitch
          settingKey="perm.restrictTemplateEditing"
          label="Restrict Template Editing"
          description="Only admins and managers can modify contract templates"
        />
        <NotInForce label="IP Restriction" description="Limit access to specific IP addresses" />
      </SettingList>
      <SettingList title="Roles">
        {roles.map(([name, people, description]) => (
          <SettingRow key={name} label={name} description={description}>
            <Badge>{counted(people, 'person').replace('persons', 'people')}</Badge>
          </SettingRow>
        ))}
      </SettingList>
      <SettingList title="Audit & Compliance">
        <SettingRow
          label="Audit Logging"
          description="Track all user actions for compliance and audit purposes"
        >
          <Badge tone="success">Always on</Badge>
        </SettingRow>
        <SettingSelect
          settingKey="perm.dataRetentionDays"
          label="Data Retention"
          description="How long to retain audit logs"
          options={keptFor}
        />
      </SettingList>
    </>
  )
}
