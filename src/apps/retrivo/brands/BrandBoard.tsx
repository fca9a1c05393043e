/*
 * Shows the brands of the current workspace as a grid of cards that can be searched, and lets
 * editors fetch more by domain, one at a time or in a batch. useRetrivoBrands does the reading and
 * writing and raises the toasts; the board keeps only what is typed, picked or under way. A card
 * hands its row back when it is selected, which opens a sheet with the pictures and colours. The
 * batch dialog parses its text as it is typed and passes the domains on with a callback for
 * progress.
 */
import { Layers, Plus, ScanSearch } from 'lucide-react'
import { AnimatePresence } from 'motion/react'
import { useState } from 'react'
import { imageAddress } from '#core/apps/imageAddress.ts'
import { listCompetitorDomains } from '#core/apps/providers/competitorDomains.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Sheet } from '#core/ui/Dialog.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { BrandCard, copyLogoUrl } from './BrandCard.tsx'
import { readDomain, readDomains } from './readDomain.ts'
import { brandName, colorsOf, type RetrivoBrand, useRetrivoBrands } from './retrivoBrands.ts'

export default function BrandBoard() {
  const { currentWorkspace } = useWorkspace()
  // The id is undefined while there is no current workspace; the query is disabled then, so
  // nothing is read.
  const store = useRetrivoBrands(currentWorkspace?.id)
  const [domain, setDomain] = useState('')
  const [search, setSearch] = useState('')
  // Holds the domain that is being fetched again, not the row's id, because each card compares it
  // with its own brand.domain to know whether to spin.
  const [refreshing, setRefreshing] = useState<string>()
  // Keeps the row itself as it was when picked, so the sheet can open without another read.
  // Undefined means that no sheet is shown.
  const [chosen, setChosen] = useState<RetrivoBrand>()
  const [isBatch, setBatch] = useState(false)
  // Decides which controls appear: without the editor role the form, the batch button and the
  // refresh and delete buttons on the cards are left out, while search and details stay.
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  // Lowercased like the text it is compared with, so "ACME " finds "acme.com". An empty search is
  // contained in any text and so keeps every brand.
  const sought = search.trim().toLowerCase()

  // Passes true to force a new fetch instead of accepting a cached brand. fetchBrand answers false
  // on failure rather than throwing, so the line that clears the mark is reached then too, and the
  // card's button doesn't stay disabled.
  const refresh = async (of: string) => {
    setRefreshing(of)
    await store.fetchBrand(of, true)
    setRefreshing(undefined)
  }
  return (
    <div className="flex flex-col gap-5">
      <Toolbar>
        {canEdit && (
          <Form
            className="flex-row items-start gap-2"
            onSubmit={async () => {
              const read = readDomain(domain)
              if (!read) return { domain: 'Enter a domain, such as example.com' }
              // Only a successful fetch empties the field; after a failure the text stays, so it
              // can be corrected or sent again.
              if (await store.fetchBrand(read)) setDomain('')
            }}
          >
            <Field label={<span className="sr-only">Domain</span>} name="domain" className="gap-0">
              <Input
                placeholder="example.com"
                value={domain}
                onValueChange={setDomain}
                className="w-56"
              />
            </Field>
            <Button type="submit">
              <Plus aria-hidden /> Fetch
            </Button>
          </Form>
        )}
        {canEdit && (
          <Button variant="outline" onClick={() => setBatch(true)}>
            <Layers aria-hidden /> Several
          </Button>
        )}
        <SearchField
          label="Search brands"
          value={search}
          onValueChange={setSearch}
          className="ml-auto"
        />
      </Toolbar>
      <QueryView
        query={store.query}
        empty={
          <EmptyState
            icon={ScanSearch}
            title="No brands yet"
            description="Fetch a company by its domain, and keep its logo and colours at hand."
          />
        }
      >
        {(brands) => (
          <div className="grid grid-cols-[repeat(auto-fill,minmax(12rem,1fr))] gap-3">
            <AnimatePresence>
              {brands
                .filter(({ name, domain }) => `${name} ${domain}`.toLowerCase().includes(sought))
                .map((brand) => (
                  <BrandCard
                    key={brand.id}
                    brand={brand}
                    onSelect={setChosen}
                    onRefresh={canEdit ? refresh : undefined}
                    onDelete={canEdit ? store.deleteBrand : undefined}
                    isRefreshing={refreshing === brand.domain}
                  />
                ))}
            </AnimatePresence>
          </div>
        )}
      </QueryView>
      {chosen && <BrandSheet brand={chosen} onClose={() => setChosen(undefined)} />}
      {isBatch && <BatchDialog onFetch={store.batchFetchBrands} onClose={() => setBatch(false)} />}
    </div>
  )
}

interface BatchDialogProps {
  /**
   * Taken from the hook's own return type, so a change to the signature of batchFetchBrands shows
   * up here as a type error.
   */
  onFetch: ReturnType<typeof useRetrivoBrands>['batchFetchBrands']
  onClose: () => void
}

/**
 * Takes a list of domains as free text and sends it as one batch. The dialog doesn't call onClose
 * itself after submitting; it either returns a message for the domains field or nothing, and
 * leaves the rest to FormDialog.
 */
function BatchDialog({ onFetch, onClose }: BatchDialogProps) {
  const [text, setText] = useState('')
  // False accepts brands that are already stored; true asks for each of them to be fetched again.
  const [isFresh, setFresh] = useState(false)
  // Undefined means that no batch is under way, while 0 means that one has begun. The progress bar
  // therefore tests for undefined: a plain truth test would hide it until the first group is done.
  const [done, setDone] = useState<number>()
  const { domains, unread } = readDomains(text)
  const submit = async () => {
    // One unreadable word holds back the whole batch before anything is sent. At most three are
    // named: of "foo bar baz qux" the message lists foo, bar and baz.
    if (unread.length > 0) return { domains: `This is no domain: ${unread.slice(0, 3).join(', ')}` }
    // Reached only when there was no unreadable word, so this means that the text was empty or
    // held nothing but separators.
    if (domains.length === 0) return { domains: 'Enter at least one domain.' }
    setDone(0)
    // setDone is called after each group with the running total, so 25 domains move the bar from 0
    // to 10, 20 and 25.
    const isWell = await onFetch(domains, isFresh, setDone)
    // Takes the bar away after success and failure alike, since batchFetchBrands reports a failed
    // request as false instead of throwing.
    setDone(undefined)
    // What it says stands beside the form, which keeps what was typed.
    if (!isWell) return { domains: 'Not all of them could be fetched.' }
  }
  return (
    <FormDialog
      title="Fetch several brands"
      size="sm"
      submitLabel={domains.length > 0 ? `Fetch ${domains.length}` : 'Fetch'}
      onClose={onClose}
      onSubmit={submit}
    >
      <Field
        label="Domains"
        name="domains"
        help="One a line, or with commas between them."
        aside={
          <Button
            variant="link"
            size="sm"
            onClick={() => setText(listCompetitorDomains().join('\n'))}
          >
            Well-known tools
          </Button>
        }
      >
        <Textarea name="domains" value={text} onChange={(event) => setText(event.target.value)} />
      </Field>
      <Checkbox label="Fetch again what is stored" checked={isFresh} onCheckedChange={setFresh} />
      {done !== undefined && (
        <Progress
          label="Fetched"
          value={done}
          max={domains.length}
          valueText={`${done} of ${domains.length}`}
        />
      )}
    </FormDialog>
  )
}

/**
 * Shows one brand in full: its pictures, its colours as buttons that copy their hex value, and the
 * date of the row's last update. Each part is left out when the brand has nothing for it.
 */
function BrandSheet({ brand, onClose }: { brand: RetrivoBrand; onClose: () => void }) {
  // The addresses go through imageAddress before they reach an img. An entry without a usable
  // address stays in this list and is skipped when the figures are drawn.
  const pictures = [
    { label: 'Logo', url: imageAddress(brand.logo_url) },
    { label: 'Icon', url: imageAddress(brand.icon_url) },
  ]
  return (
    <Sheet open onOpenChange={onClose} title={brandName(brand)} description={brand.domain} isLive>
      <div className="flex flex-col gap-5 overflow-y-auto px-5 pb-5">
        {pictures.map(
          ({ label, url }) =>
            url && (
              <figure key={label}>
                <figcaption className="mb-1 text-muted-foreground text-xs">{label}</figcaption>
                <div className="grid h-32 place-items-center rounded-lg border bg-muted p-4">
                  <img
                    src={url}
                    alt=""
                    referrerPolicy="no-referrer"
                    className="max-h-full max-w-full object-contain"
                  />
                </div>
              </figure>
            ),
        )}
        {colorsOf(brand).length > 0 && (
          <section>
            <h3 className="mb-1 text-muted-foreground text-xs">Colours</h3>
            <ul className="grid grid-cols-2 gap-2">
              {colorsOf(brand).map(({ hex, type }) => (
                <li key={hex + type}>
                  <button
                    type="button"
                    onClick={async () => {
                      // The second argument is the message for the user, so it names the colour
                      // that was copied.
                      await copyText(hex, `${hex} copied`)
                    }}
                    className="flex w-full items-center gap-2 rounded-md border p-1.5 text-left hover:bg-muted"
                  >
                    <span style={{ background: hex }} className="size-7 rounded-sm border" />
                    <span>
                      <code className="block text-xs">{hex}</code>
                      <span className="text-muted-foreground text-xs">{type}</span>
                    </span>
                  </button>
                </li>
              ))}
            </ul>
          </section>
        )}
        {brand.logo_url && (
          <Button variant="outline" onClick={() => copyLogoUrl(brand)}>
            Copy logo URL
          </Button>
        )}
        <p className="text-muted-foreground text-xs">Fetched {writeDate(brand.updated_at)}</p>
      </div>
    </Sheet>
  )
}
