/*
 * Lists the workspace's logos as cards, with search, a favourites filter and the actions on each
 * logo. LogoList holds the state that outlives a single card: the search, the filter, and which
 * dialog is open. The cards get the shared store and callbacks from it, and change logos through
 * the store. Which logo is the brand's comes from a separate hook, so the list and that choice
 * load independently. Dialogs are mounted only while they are open, so each opening starts with
 * fresh fields.
 */
import {
  BadgeCheck,
  Download,
  Globe,
  Hexagon,
  Link2,
  Pencil,
  Plus,
  Star,
  Trash2,
} from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { svgAddress } from '#core/files/svgAddress.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { Checkerboard } from '../parts/Checkerboard.tsx'
import { saveSvg, svgToPng } from '../parts/drawSvg.ts'
import { useActiveBrandLogo } from './activeLogo.ts'
import { type EmblaroLogo, useLogos } from './logos.ts'
import { NewLogoDialog } from './NewLogoDialog.tsx'

export default function LogoList() {
  // One store serves the whole list and is handed to the cards, so they need no queries of their
  // own.
  const store = useLogos()
  const active = useActiveBrandLogo()
  const { currentWorkspace } = useWorkspace()
  const [search, setSearch] = useState('')
  const [shows, setShows] = useState<'all' | 'favorites'>('all')
  const [isNew, setNew] = useState(false)
  // Holds the logo being renamed, and doubles as the open state of the dialog: undefined means
  // closed.
  const [renamed, setRenamed] = useState<EmblaroLogo>()
  // Decides which controls are offered. Someone below editor can still search, filter and
  // download, and copy the link of a public logo.
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  // Names are lowered in the same way before they are compared, so " Bird " finds "Blackbird". A
  // blank search matches every name. The filter for favourites then narrows what the search left,
  // so a logo has to pass both.
  const sought = search.trim().toLowerCase()
  return (
    <div className="flex flex-col gap-5">
      <Toolbar>
        <SearchField label="Search logos" value={search} onValueChange={setSearch} />
        <SegmentedControl
          label="Which logos"
          value={shows}
          onValueChange={setShows}
          options={[
            { value: 'all', label: 'All' },
            { value: 'favorites', label: 'Favourites' },
          ]}
        />
        {canEdit && (
          <Button className="ml-auto" onClick={() => setNew(true)}>
            <Plus aria-hidden /> New logo
          </Button>
        )}
      </Toolbar>
      <QueryView
        query={store.query}
        empty={
          <EmptyState
            isSecondOffer
            icon={Hexagon}
            title="No logos yet"
            description="Describe what you have in mind, and have a mark drawn."
            actionLabel={canEdit ? 'New logo' : undefined}
            onAction={() => setNew(true)}
          />
        }
      >
        {(logos) => (
          <div className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3">
            {logos
              .filter(({ name }) => name.toLowerCase().includes(sought))
              .filter(({ is_favorite }) => shows === 'all' || is_favorite)
              .map((logo) => (
                <LogoCard
                  key={logo.id}
                  logo={logo}
                  isActive={logo.id === active.activeLogoId}
                  canEdit={canEdit}
                  store={store}
                  onActivate={active.setActiveLogo}
                  onRename={() => setRenamed(logo)}
                />
              ))}
          </div>
        )}
      </QueryView>
      {isNew && <NewLogoDialog onClose={() => setNew(false)} />}
      {renamed && (
        <RenameDialog
          logo={renamed}
          onClose={() => setRenamed(undefined)}
          onSave={(name) => store.updateLogo({ id: renamed.id, name })}
        />
      )}
    </div>
  )
}

interface LogoCardProps {
  logo: EmblaroLogo
  /**
   * Compared by id in the list, so the badge does not have to wait until the active logo's own row
   * is loaded.
   */
  isActive: boolean
  canEdit: boolean
  store: ReturnType<typeof useLogos>
  /**
   * Takes null to leave the workspace without a brand logo. The card sends null when its logo is
   * already the active one, which makes a single menu item work as a switch.
   */
  onActivate: (id: string | null) => Promise<void>
  /**
   * Only asks for the dialog. The dialog itself is rendered by the list, outside the card and its
   * menu.
   */
  onRename: () => void
}

/**
 * Needs a logo that already has its public_slug. A logo that has not been shared may lack one, so
 * the link is offered or copied only for public logos.
 */
const linkOf = ({ public_slug }: EmblaroLogo) => publicLink(`/logo/${public_slug}`)

/**
 * Shows the mark through an image address instead of inline markup, so the ids and styles inside
 * the SVG cannot mix with those of the page. The menu has two parts: downloads and the public link
 * for everyone, and below the separator the changes for editors. Favourite has its own button,
 * outside the menu.
 */
function LogoCard({ logo, isActive, canEdit, store, onActivate, onRename }: LogoCardProps) {
  const { id, name, svg_code, is_favorite, is_public } = logo
  // Waits for the answer before anything is deleted, and warns when the logo is the workspace's
  // own. Only the logo is deleted from here, not the setting that names it. If that setting still
  // holds the id, useActiveBrandLogo finds no row and gives null as the active logo.
  const remove = async () => {
    const isSure = await confirm({
      title: `Delete "${name}"?`,
      description: isActive ? 'It is the logo of this workspace.' : undefined,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await store.deleteLogo(id)
  }
  // Takes the logo as an argument, because a logo that was just made public is newer than the one
  // this card was rendered with.
  const copyLink = async (shown: EmblaroLogo) => {
    await copyText(linkOf(shown), 'Link copied')
  }
  return (
    <Card className={cn('flex flex-col gap-2 p-2', isActive && 'border-primary')}>
      <Checkerboard className="aspect-square rounded-md">
        <img src={svgAddress(svg_code)} alt={name} className="size-3/5 object-contain" />
      </Checkerboard>
      <div className="flex items-center gap-1 pl-1">
        <div className="min-w-0 flex-1">
          <h3 className="truncate font-medium">{name}</h3>
          <div className="flex gap-1">
            {isActive && <Badge tone="success">Brand logo</Badge>}
            {is_public && <Badge>Public</Badge>}
          </div>
        </div>
        {canEdit && (
          <IconButton
            icon={Star}
            label={is_favorite ? 'No longer a favourite' : 'Favourite'}
            size="icon-sm"
            aria-pressed={is_favorite}
            className={is_favorite ? 'text-warning [&_svg]:fill-current' : undefined}
            onClick={() => store.updateLogo({ id, is_favorite: !is_favorite })}
          />
        )}
        <DropdownMenu
          align="end"
          trigger={
            <IconButton icon={Download} label={`Take ${name} along, or change it`} size="icon-sm" />
          }
        >
          <MenuItem icon={Download} onClick={() => saveSvg(name, svg_code)}>
            Download SVG
          </MenuItem>
          <MenuItem
            icon={Download}
            onClick={async () => saveFile(`${name}.png`, await svgToPng(svg_code, 1024))}
          >
            Download PNG
          </MenuItem>
          {is_public && (
            <MenuItem icon={Link2} onClick={() => void copyLink(logo)}>
              Copy public link
            </MenuItem>
          )}
          {canEdit && (
            <>
              <MenuSeparator />
              <MenuItem icon={BadgeCheck} onClick={() => void onActivate(isActive ? null : id)}>
                {isActive ? 'No longer the brand logo' : 'Make it the brand logo'}
              </MenuItem>
              <MenuItem
                icon={Globe}
                onClick={async () => {
                  // The row that comes back is needed, not the card's logo: a first sharing gives
                  // the logo its public_slug in the database, and the card's copy does not have it
                  // yet.
                  const shown = await store.updateLogo({ id, is_public: !is_public })
                  // Ending the link comes through here too, and then there is nothing to copy.
                  if (shown.is_public) await copyLink(shown)
                }}
              >
                {is_public ? 'End the public link' : 'Show it by a public link'}
              </MenuItem>
              <MenuItem icon={Pencil} onClick={onRename}>
                Rename
              </MenuItem>
              <MenuItem icon={Trash2} destructive onClick={() => void remove()}>
                Delete
              </MenuItem>
            </>
          )}
        </DropdownMenu>
      </div>
    </Card>
  )
}

interface RenameDialogProps {
  logo: EmblaroLogo
  /**
   * Gets the trimmed name. What it resolves to is of no use to the dialog, which awaits it and
   * drops the result.
   */
  onSave: (name: string) => Promise<unknown>
  onClose: () => void
}

/**
 * Cannot be submitted while the name is blank or only spaces. An unchanged name can be submitted,
 * and is then written again.
 */
function RenameDialog({ logo, onSave, onClose }: RenameDialogProps) {
  // Takes the logo's name once, when the dialog is mounted. A refresh of the list while someone is
  // typing does not overwrite the text.
  const [name, setName] = useState(logo.name)
  return (
    <FormDialog
      title="Rename logo"
      size="sm"
      submitLabel="Rename"
      canSubmit={name.trim() !== ''}
      onClose={onClose}
      onSubmit={async () => void (await onSave(name.trim()))}
    >
      <Field label="Name">
        <Input maxLength={200} value={name} onValueChange={setName} />
      </Field>
    </FormDialog>
  )
}
