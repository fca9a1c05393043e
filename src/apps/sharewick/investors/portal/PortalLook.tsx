import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { KnownLogo } from '#core/workspaces/KnownLogo.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { brandColorOf } from '../../portals/brand.ts'
import { PortalHero } from '../../portals/PortalHero.tsx'
import {
  type InvestorPortalSettings,
  useInvestorPortalSettings,
} from '../../records/investorPortal.ts'
import { drawLogo } from './drawLogo.ts'

/** The company's logo and colour on its pages for people outside. */
export function PortalLook({ companyId }: { companyId: string }) {
  const { portal, query } = useInvestorPortalSettings(companyId)
  return (
    <Section title="Look">
      <QueryView query={query} failure="The portal could not be loaded.">
        {() => <LookForm key={portal?.updated_at} companyId={companyId} portal={portal} />}
      </QueryView>
    </Section>
  )
}

interface LookFormProps {
  companyId: string
  portal?: InvestorPortalSettings
}

function LookForm({ companyId, portal }: LookFormProps) {
  const { company } = useEquity()
  const { upsertPortal } = useInvestorPortalSettings(companyId)
  const [logo, setLogo] = useState(portal?.logo_url ?? null)
  const [color, setColor] = useState(brandColorOf(portal?.brand_color))
  const isChanged =
    logo !== (portal?.logo_url ?? null) || color !== brandColorOf(portal?.brand_color)

  const take = async ([file]: File[]) => {
    try {
      if (file) setLogo(await drawLogo(file))
    } catch {
      toast.error('This picture can’t be read. Try a PNG or JPEG.')
    }
  }
  return (
    <Card>
      <Form
        aria-label="Look of the portal"
        onSubmit={async () => {
          await upsertPortal({ company_id: companyId, logo_url: logo, brand_color: color })
        }}
      >
        <PortalHero logoUrl={logo} color={color} title={company.name} subtitle="As people see it" />
        <FileDrop accept="image/*" title="Choose a logo" hint="Square works best" onFiles={take} />
        {!logo && <KnownLogo workspaceId={company.workspace_id} onFile={(file) => take([file])} />}
        <Field label="Colour" layout="row">
          <ColorButton label="Colour" value={color} onChange={setColor} />
        </Field>
        <div className="flex gap-2">
          <Button type="submit" disabled={!isChanged}>
            Save
          </Button>
          {logo && (
            <Button variant="ghost" onClick={() => setLogo(null)}>
              Remove logo
            </Button>
          )}
        </div>
      </Form>
    </Card>
  )
}
