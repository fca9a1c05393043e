import { useState } from 'react'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches, type Workspace } from '#core/workspaces/workspaces.ts'
import { BrandEmailPreview } from './BrandEmailPreview.tsx'
import { toBrandingConfig, toBrandingRow, useInksealBranding } from './brandingConfig.ts'
import {
  BrandIdentitySection,
  CertificateSection,
  EmailTemplateSection,
  SigningPageSection,
} from './sections.tsx'

/** How agreements look to those who sign them. */
export default function InksealBranding() {
  const { currentWorkspace } = useWorkspace()
  const { query } = useInksealBranding(currentWorkspace?.id)
  return (
    <QueryView query={query} failure="The branding could not be loaded." isEmpty={() => false}>
      {() => currentWorkspace && <BrandingForm workspace={currentWorkspace} />}
    </QueryView>
  )
}

function BrandingForm({ workspace }: { workspace: Workspace }) {
  const { branding, upsertBranding } = useInksealBranding(workspace.id)
  const stored = toBrandingConfig(branding)
  const { values, changed, edit, discard, settle } = useEdits('Branding', stored)
  const [device, setDevice] = useState<'desktop' | 'mobile'>('desktop')
  const canEdit = reaches(workspace.role, 'admin')
  const config = { ...values, companyName: values.companyName || workspace.name }
  const section = {
    config: values,
    onUpdate: (field: string, value: unknown) => edit({ [field]: value }),
  }
  const save = async () => {
    await upsertBranding(toBrandingRow(values))
    await settle('inkseal_branding')
  }

  return (
    <>
      {!canEdit && <Notice>Only admins of the workspace can change its branding.</Notice>}
      <div className="grid grid-cols-[minmax(0,1fr)_minmax(0,1fr)] items-start gap-6 max-lg:grid-cols-1">
        <fieldset disabled={!canEdit} className="flex min-w-0 flex-col gap-5">
          <BrandIdentitySection {...section} workspaceId={workspace.id} />
          <SigningPageSection {...section} />
          <EmailTemplateSection {...section} />
          <CertificateSection {...section} />
        </fieldset>
        {/* In one column the commands stay in view above the form. */}
        <div className="sticky top-0 flex flex-col gap-4 max-lg:contents">
          <div className="max-lg:sticky max-lg:top-0 max-lg:z-10 max-lg:order-first max-lg:bg-background max-lg:py-2">
            <Toolbar>
              <SegmentedControl
                label="Preview on"
                value={device}
                onValueChange={setDevice}
                options={[
                  { value: 'desktop', label: 'Desktop' },
                  { value: 'mobile', label: 'Mobile' },
                ]}
              />
              {canEdit && (
                <div className="ml-auto flex flex-wrap gap-2">
                  <Button variant="ghost" disabled={changed.length === 0} onClick={discard}>
                    Discard
                  </Button>
                  <Button disabled={changed.length === 0} onClick={save}>
                    Save
                  </Button>
                </div>
              )}
            </Toolbar>
          </div>
          <BrandEmailPreview config={config} device={device} />
        </div>
      </div>
    </>
  )
}
