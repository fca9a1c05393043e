import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { isEmail } from '#lib/email.ts'
import { equityDefaults } from '#lib/equity/equityDefaults.ts'
import { type JsonObject, readBoolean, readObject, readText } from '#lib/read.ts'
import { useEquity } from '../../EquityProvider.tsx'
import { mergeGrantSettings, normalizeExpiryWindows } from '../grantSettings.ts'
import { useSettingsHost } from '../page/SettingsHost.ts'
import { useEquitySettings } from '../useEquitySettings.ts'
import { AgreementEditor } from './AgreementEditor.tsx'

interface GrantSettings {
  html: string
  boardName: string
  boardEmail: string
  requireSig: boolean
  warns: boolean
  emails: boolean
  /** Days before a valuation runs out, as typed: "90, 30". */
  windows: string
}

const usual = equityDefaults.valuation_expiry

function readGrantSettings(meta: JsonObject): GrantSettings {
  const template = readObject(meta.grant_template)
  const signing = readObject(meta.grant_signing)
  const expiry = readObject(meta.valuation_expiry)
  return {
    html: readText(template.html, ''),
    boardName: readText(signing.board_signer_name, ''),
    boardEmail: readText(signing.board_signer_email, ''),
    requireSig: readBoolean(signing.require_signature, true),
    warns: readBoolean(expiry.enabled, usual.enabled),
    emails: readBoolean(expiry.email_admins, usual.email_admins),
    windows: normalizeExpiryWindows(expiry.windows ?? usual.windows).join(', '),
  }
}

const daysIn = (text: string) =>
  normalizeExpiryWindows(
    text
      .split(/[\s,;]+/)
      .filter(Boolean)
      .map(Number),
  )

export default function GrantSettingsPanel() {
  const { companyId } = useSettingsHost()
  const { canEdit } = useEquity()
  const isAdmin = reaches(useWorkspace().currentWorkspace?.role, 'admin')
  const { meta, updateMeta } = useEquitySettings(companyId)
  const { values, changed, edit, discard } = useEdits('templates', readGrantSettings(meta))
  const isChanged = changed.length > 0

  const save = async () => {
    const email = values.boardEmail.trim()
    if (email && !isEmail(email)) return { boardEmail: 'Enter an e-mail address.' }
    const windows = daysIn(values.windows)
    if (values.warns && windows.length === 0)
      return { windows: 'Enter days from 1 to 365, such as 90, 30.' }
    const { warns, emails, ...input } = values
    const expiry = { enabled: warns, email: emails, windows }
    try {
      await updateMeta(mergeGrantSettings(null, { ...input, expiry }))
    } catch {
      // The reason is on screen, and what was typed stays.
      return
    }
    discard()
    toast.success('Grant settings saved')
  }

  const row = { layout: 'row', disabled: !canEdit } as const
  const ofAdmins = { layout: 'row', disabled: !isAdmin } as const
  return (
    <Form aria-label="Grant agreements" onSubmit={save}>
      <div>
        <h3 className="font-medium">Agreement</h3>
        <p className="mb-2 text-muted-foreground text-xs">
          Without a text of your own, grants use the standard agreement.
        </p>
        <AgreementEditor
          html={values.html}
          onChange={(html) => edit({ html })}
          disabled={!canEdit}
        />
      </div>
      <SettingList title="Signing for the company">
        <Field {...ofAdmins} label="Name" name="boardName">
          <Input
            className="w-64"
            value={values.boardName}
            onValueChange={(boardName) => edit({ boardName })}
          />
        </Field>
        <Field {...ofAdmins} label="E-mail" name="boardEmail">
          <Input
            className="w-64"
            value={values.boardEmail}
            onValueChange={(boardEmail) => edit({ boardEmail })}
          />
        </Field>
        <Field {...ofAdmins} label="A grant needs this signature">
          <Switch
            checked={values.requireSig}
            onCheckedChange={(requireSig) => edit({ requireSig })}
          />
        </Field>
      </SettingList>
      <SettingList title="When a valuation runs out">
        <Field {...row} label="Warn before">
          <Switch checked={values.warns} onCheckedChange={(warns) => edit({ warns })} />
        </Field>
        <Field {...row} label="Days before" name="windows">
          <Input
            className="w-32 tabular-nums"
            value={values.windows}
            onValueChange={(windows) => edit({ windows })}
          />
        </Field>
        <Field {...row} label="E-mail the admins too">
          <Switch checked={values.emails} onCheckedChange={(emails) => edit({ emails })} />
        </Field>
      </SettingList>
      {canEdit && (
        <div className="flex gap-2">
          <Button type="submit" disabled={!isChanged}>
            Save
          </Button>
          {isChanged && (
            <Button variant="ghost" onClick={discard}>
              Discard
            </Button>
          )}
        </div>
      )}
    </Form>
  )
}
