import { Award, Building2, Mail, Monitor } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { BrandLogoUpload } from './BrandLogoUpload.tsx'
import { BrandToggle } from './BrandToggle.tsx'
import { type BrandingConfig, fontStack } from './brandingConfig.ts'

interface SectionProps {
  config: BrandingConfig
  onUpdate: <K extends keyof BrandingConfig>(field: K, value: BrandingConfig[K]) => void
}

const primaryColors = ['#4f46e5', '#1d4ed8', '#0f766e', '#15803d', '#b45309', '#be123c', '#111827']
const accentColors = ['#0ea5e9', '#8b5cf6', '#14b8a6', '#22c55e', '#f59e0b', '#f43f5e', '#64748b']
/** Those that every device has, or has something close to. */
const fonts = ['Inter', 'Arial', 'Georgia', 'Times New Roman', 'Verdana', 'Trebuchet MS']

function SectionCard({
  title,
  icon: Icon,
  children,
}: {
  title: string
  icon: Icon
  children: ReactNode
}) {
  return (
    <Card className="flex flex-col gap-4">
      <h2 className="flex items-center gap-2.5 font-semibold text-base">
        <span className="grid size-7 place-items-center rounded-md bg-primary-tint text-primary">
          <Icon aria-hidden className="size-4" />
        </span>
        {title}
      </h2>
      {children}
    </Card>
  )
}

export function BrandIdentitySection({
  config,
  onUpdate,
  workspaceId,
}: SectionProps & { workspaceId: string }) {
  return (
    <SectionCard title="Brand Identity" icon={Building2}>
      <Field label="Company Name">
        <Input
          value={config.companyName}
          onValueChange={(value) => onUpdate('companyName', value)}
        />
      </Field>
      <Field label="Logo" help="Upload your company logo for signing pages and emails">
        <BrandLogoUpload
          workspaceId={workspaceId}
          logoUrl={config.logoUrl}
          onUpload={(url) => onUpdate('logoUrl', url)}
        />
      </Field>
      <Field label="Primary Color" help="Used for buttons, links, and accents">
        <ColorPalette
          label="Primary Color"
          value={config.primaryColor}
          onChange={(color) => onUpdate('primaryColor', color)}
          presets={primaryColors}
        />
      </Field>
      <Field label="Accent Color" help="Secondary highlights and success states">
        <ColorPalette
          label="Accent Color"
          value={config.accentColor}
          onChange={(color) => onUpdate('accentColor', color)}
          presets={accentColors}
        />
      </Field>
      <Field label="Font Family">
        <div className="grid grid-cols-2 gap-2">
          {fonts.map((font) => (
            <button
              key={font}
              type="button"
              aria-pressed={font === config.fontFamily}
              onClick={() => onUpdate('fontFamily', font)}
              style={{ fontFamily: fontStack(font) }}
              className={cn(
                'rounded-md border px-3 py-2 text-left hover:bg-muted',
                font === config.fontFamily && 'border-primary bg-primary-tint text-primary',
              )}
            >
              {font}
            </button>
          ))}
        </div>
      </Field>
      <Field label="Corner Radius">
        <div className="flex items-center gap-4">
          <Slider
            aria-label="Corner Radius"
            min={0}
            max={24}
            step={1}
            showsValue={false}
            value={config.borderRadius}
            onValueChange={(value) => onUpdate('borderRadius', value)}
          />
          <span
            aria-hidden
            style={{ borderRadius: config.borderRadius, borderColor: config.primaryColor }}
            className="size-10 shrink-0 border-2"
          />
          <span className="w-10 text-muted-foreground tabular-nums">{config.borderRadius}px</span>
        </div>
      </Field>
      <BrandToggle
        label="Show 'Powered by Inkseal'"
        description="Remove for full white-label experience"
        checked={config.showPoweredBy}
        onChange={(value) => onUpdate('showPoweredBy', value)}
      />
    </SectionCard>
  )
}

export function SigningPageSection({ config, onUpdate }: SectionProps) {
  return (
    <SectionCard title="Signing Page" icon={Monitor}>
      <Field label="Theme">
        <SegmentedControl
          label="Theme"
          value={config.signingPageTheme}
          onValueChange={(value) => onUpdate('signingPageTheme', value)}
          options={[
            { value: 'dark', label: 'Dark' },
            { value: 'light', label: 'Light' },
          ]}
        />
      </Field>
      <Field label="Page Title">
        <Input
          value={config.signingPageTitle}
          onValueChange={(value) => onUpdate('signingPageTitle', value)}
        />
      </Field>
      <Field label="Welcome Message" help="For agreements that bring no message of their own.">
        <Textarea
          value={config.signingPageMessage}
          onChange={(event) => onUpdate('signingPageMessage', event.target.value)}
        />
      </Field>
      <Field label="Background Color">
        <span className="flex items-center gap-2">
          <ColorButton
            label="Background Color"
            value={config.signingPageBg || '#f4f5f7'}
            onChange={(color) => onUpdate('signingPageBg', color)}
          />
          <code className="text-muted-foreground text-xs">{config.signingPageBg}</code>
        </span>
      </Field>
      <Field label="Button Text">
        <Input
          placeholder="I have read it"
          value={config.signingButtonText}
          onValueChange={(value) => onUpdate('signingButtonText', value)}
        />
      </Field>
      <BrandToggle
        label="Show signing progress"
        description="Step indicator during signing ceremony"
        checked={config.signingShowProgress}
        onChange={(value) => onUpdate('signingShowProgress', value)}
      />
      <BrandToggle
        label="Show company branding"
        description="Display logo and name in header"
        checked={config.signingShowBranding}
        onChange={(value) => onUpdate('signingShowBranding', value)}
      />
    </SectionCard>
  )
}

const variables = [
  '{{sender}}',
  '{{signer_name}}',
  '{{document_name}}',
  '{{company}}',
  '{{expiry_date}}',
]

export function EmailTemplateSection({ config, onUpdate }: SectionProps) {
  return (
    <SectionCard title="Email Template" icon={Mail}>
      <Field label="Subject Line">
        <Input
          value={config.emailSubjectTemplate}
          onValueChange={(value) => onUpdate('emailSubjectTemplate', value)}
        />
      </Field>
      <div className="flex flex-wrap items-center gap-1.5 text-muted-foreground text-xs">
        Template variables:
        {variables.map((variable) => (
          <Badge key={variable} className="font-mono">
            {variable}
          </Badge>
        ))}
      </div>
      <Field label="Email Body">
        <Textarea
          rows={5}
          value={config.emailBodyTemplate}
          onChange={(event) => onUpdate('emailBodyTemplate', event.target.value)}
        />
      </Field>
      <Field label="Footer Text">
        <Input
          value={config.emailFooter}
          onValueChange={(value) => onUpdate('emailFooter', value)}
        />
      </Field>
      <BrandToggle
        label="Accent color bar"
        description="Show branded color bar at top of email"
        checked={config.emailAccentBar}
        onChange={(value) => onUpdate('emailAccentBar', value)}
      />
    </SectionCard>
  )
}

const certificate = [
  ['certShowTimestamp', 'Show completion timestamps'],
  ['certShowIP', 'Show IP addresses'],
  ['certShowAuditTrail', 'Show audit trail', 'Full signing event timeline'],
  ['certShowQR', 'Show verification QR code', 'Recipients can verify authenticity'],
] as const

export function CertificateSection({ config, onUpdate }: SectionProps) {
  return (
    <SectionCard title="Completion Certificate" icon={Award}>
      <Field label="Header Text">
        <Input
          value={config.certHeaderText}
          onValueChange={(value) => onUpdate('certHeaderText', value)}
        />
      </Field>
      {certificate.map(([key, label, description]) => (
        <BrandToggle
          key={key}
          label={label}
          description={description}
          checked={config[key]}
          onChange={(value) => onUpdate(key, value)}
        />
      ))}
    </SectionCard>
  )
}
