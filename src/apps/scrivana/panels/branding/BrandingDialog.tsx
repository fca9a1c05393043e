import { ImageUp, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { useInksealBranding } from '#apps/inkseal/public.ts'
import { supabase } from '#core/data/client.ts'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import {
  type DocumentBranding,
  defaultBranding,
  useDocumentBranding,
} from '../../records/branding.ts'

export default function BrandingDialog({ open, onClose }: OverlayProps) {
  const { user } = useAuth()
  const { branding, loading, saveBranding } = useDocumentBranding(user?.id)
  const { currentWorkspace } = useWorkspace()
  const signing = useInksealBranding(currentWorkspace?.id)
  if (!open || !user || loading || signing.isLoading) return null
  // Whoever has chosen nothing yet begins with what agreements already show.
  const known = branding === defaultBranding && {
    company_name: signing.branding?.company_name || companyNameOf(currentWorkspace),
    logo_url: signing.branding?.logo_url ?? null,
  }
  return (
    <BrandingForm
      userId={user.id}
      stored={{ ...branding, ...known }}
      onSave={saveBranding}
      onClose={onClose}
    />
  )
}

interface BrandingFormProps {
  userId: string
  stored: DocumentBranding
  onSave: (branding: Partial<DocumentBranding>) => Promise<void>
  onClose: () => void
}

function BrandingForm({ userId, stored, onSave, onClose }: BrandingFormProps) {
  const [values, setValues] = useState(stored)
  const change = (patch: Partial<DocumentBranding>) => setValues((held) => ({ ...held, ...patch }))
  return (
    <FormDialog
      title="Branding"
      description="How your documents look as files. Logo, colours and footer are also those of your booking page."
      submitLabel="Save"
      onSubmit={() => onSave(values)}
      onClose={onClose}
    >
      <Logo userId={userId} url={values.logo_url} onChange={(logo_url) => change({ logo_url })} />
      <Field label="Company name">
        <Input
          value={values.company_name}
          onValueChange={(company_name) => change({ company_name })}
        />
      </Field>
      <Field label="Font">
        <Select
          value={values.font_family}
          onValueChange={(font_family) => change({ font_family })}
          options={[
            { value: 'sans', label: 'Sans serif' },
            { value: 'serif', label: 'Serif' },
          ]}
        />
      </Field>
      <Field label="Headings">
        <ColorButton
          label="Headings"
          value={values.primary_color}
          onChange={(primary_color) => change({ primary_color })}
        />
      </Field>
      <Field label="Links">
        <ColorButton
          label="Links"
          value={values.accent_color}
          onChange={(accent_color) => change({ accent_color })}
        />
      </Field>
      <Field label="Footer" className="col-span-2" optional>
        <Input
          value={values.footer_text ?? ''}
          onValueChange={(text) => change({ footer_text: text || null })}
          maxLength={160}
        />
      </Field>
      <Checkbox
        label="Leave out “Made with Scrivana”"
        checked={values.hide_powered_by}
        onCheckedChange={(hide_powered_by) => change({ hide_powered_by })}
      />
    </FormDialog>
  )
}

interface LogoProps {
  userId: string
  url: string | null
  onChange: (url: string | null) => void
}

function Logo({ userId, url, onChange }: LogoProps) {
  const input = useRef<HTMLInputElement>(null)
  const upload = async (file: File | undefined) => {
    if (!file) return
    const bucket = supabase.storage.from('avatars')
    const path = `${userId}/logo.${file.name.split('.').at(-1)?.toLowerCase()}`
    const { error } = await bucket.upload(path, file, { upsert: true, contentType: file.type })
    if (error) return void toast.error('Failed to upload logo', { description: error.message })
    // Another picture under the same address would not be seen.
    onChange(`${bucket.getPublicUrl(path).data.publicUrl}?v=${Date.now()}`)
  }
  return (
    <Field label="Logo" className="col-span-2" optional>
      <div className="flex min-h-8 items-center gap-3">
        {url && (
          <img src={publicFileAddress(url)} alt="Logo" className="max-h-12 max-w-48 rounded-sm" />
        )}
        <Button variant="outline" size="sm" onClick={() => input.current?.click()}>
          <ImageUp aria-hidden /> {url ? 'Replace' : 'Upload'}
        </Button>
        {url && (
          <IconButton icon={X} size="icon-sm" label="Remove logo" onClick={() => onChange(null)} />
        )}
        <input
          ref={input}
          type="file"
          hidden
          accept="image/png,image/jpeg,image/webp"
          aria-label="Logo file"
          onChange={(event) => {
            void upload(event.target.files?.[0])
            event.target.value = ''
          }}
        />
      </div>
    </Field>
  )
}
