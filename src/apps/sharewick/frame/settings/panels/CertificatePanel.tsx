import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { initials } from '#lib/text.ts'
import { CertificateCorner } from '../../../learn/course/certificate/CertificateCorner.tsx'
import { CertificateDivider } from '../../../learn/course/certificate/CertificateDivider.tsx'
import { CertificateSeal } from '../../../learn/course/certificate/CertificateSeal.tsx'
import { useLearnCertificateConfig } from '../../../learn/course/certificate/useLearnCertificateConfig.ts'

/** The branding of the certificates, with a look at it while it changes. */
export default function CertificatePanel() {
  const { config: saved, save } = useLearnCertificateConfig()
  const { values: config, changed, edit, settle } = useEdits('learning-certificate', saved)

  const submit = async () => {
    if (!config.orgName.trim()) return { orgName: 'A certificate names who gives it.' }
    await save(config)
    await settle('app_settings')
    toast.success('Certificate saved')
  }

  return (
    <Form aria-label="Learning certificate" onSubmit={submit}>
      <div className="relative flex h-72 flex-col items-center justify-center gap-3 rounded-lg border bg-white text-center text-neutral-800">
        <CertificateCorner accent={config.accent} />
        <CertificateCorner accent={config.accent} flipX />
        <CertificateCorner accent={config.accent} flipY />
        <CertificateCorner accent={config.accent} flipX flipY />
        <CertificateSeal accent={config.accent} initials={initials(config.orgName)} />
        <CertificateDivider accent={config.accent} />
        <p className="font-serif text-sm">{config.tagline}</p>
      </div>
      <div className="grid grid-cols-2 gap-4">
        <Field label="Organization" name="orgName">
          <Input
            maxLength={60}
            value={config.orgName}
            onValueChange={(orgName) => edit({ orgName })}
          />
        </Field>
        <Field label="Tagline">
          <Input
            maxLength={140}
            value={config.tagline}
            onValueChange={(tagline) => edit({ tagline })}
          />
        </Field>
        <Field label="Signed by" optional>
          <Input
            maxLength={60}
            value={config.signerName}
            onValueChange={(signerName) => edit({ signerName })}
          />
        </Field>
        <Field label="Title of the signer">
          <Input
            maxLength={60}
            value={config.signerTitle}
            onValueChange={(signerTitle) => edit({ signerTitle })}
          />
        </Field>
        <Field label="Color">
          <ColorButton
            label="Color"
            value={config.accent}
            onChange={(accent) => edit({ accent })}
          />
        </Field>
      </div>
      <Switch
        label="Show the serial number"
        checked={config.showSerial}
        onCheckedChange={(showSerial) => edit({ showSerial })}
      />
      <Switch
        label="Show the hours of learning"
        checked={config.showHours}
        onCheckedChange={(showHours) => edit({ showHours })}
      />
      <Button type="submit" disabled={changed.length === 0} className="w-fit">
        Save
      </Button>
    </Form>
  )
}
