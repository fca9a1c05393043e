import { useQuery } from '@tanstack/react-query'
import { Download, MoreHorizontal, Plus, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useSkin, useThemePresets } from '#core/theme/SkinProvider.tsx'
import { type Skin, surfaceTones } from '#core/theme/skins.ts'
import { applyTheme, type LibraryTheme, removeTheme, themesOf } from '#core/theme/themeLibrary.ts'
import { themeCategories } from '#core/theme/themePresets.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { saveJson, skinFileName, themeText } from '../skinFiles.ts'
import { SaveThemeDialog } from './SaveThemeDialog.tsx'

const gridClass = 'grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-3'

/** Looks to take, those that come along and those that somebody kept. */
export default function ThemeLibrary() {
  const { currentWorkspace } = useWorkspace()
  const presets = useThemePresets()
  const themes = useQuery(themesOf(currentWorkspace?.id))
  const [isSaving, setSaving] = useState(false)
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const remove = async (theme: LibraryTheme) => {
    const isSure = await confirm({
      title: `Remove "${theme.name}"?`,
      description: theme.isApplied
        ? 'It is the look of this workspace, which goes back to the suite’s.'
        : undefined,
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (isSure) await removeTheme(theme.id)
  }
  return (
    <div className="flex flex-col gap-8">
      <Section
        title="Your library"
        actions={
          <Button onClick={() => setSaving(true)}>
            <Plus aria-hidden /> Save theme
          </Button>
        }
      >
        <QueryView
          query={themes}
          empty={
            <EmptyHint
              icon={Plus}
              title="Nothing kept yet"
              hint="Save your look, and come back to it with one press."
            />
          }
        >
          {(list) => (
            <div className={gridClass}>
              {list.map((theme) => {
                const { id, workspaceId, isApplied } = theme
                return (
                  <ThemeCard
                    key={id}
                    skin={theme.skin}
                    badge={
                      workspaceId && (
                        <Badge tone={isApplied ? 'success' : 'neutral'}>
                          {isApplied ? 'Look of the workspace' : 'Shared'}
                        </Badge>
                      )
                    }
                  >
                    {workspaceId && isAdmin && (
                      <MenuItem onClick={() => void applyTheme(workspaceId, isApplied ? null : id)}>
                        {isApplied ? 'End as the workspace’s look' : 'Make it the workspace’s look'}
                      </MenuItem>
                    )}
                    {(!workspaceId || isAdmin) && (
                      <>
                        <MenuSeparator />
                        <MenuItem icon={Trash2} destructive onClick={() => void remove(theme)}>
                          Remove
                        </MenuItem>
                      </>
                    )}
                  </ThemeCard>
                )
              })}
            </div>
          )}
        </QueryView>
      </Section>
      {Object.entries(themeCategories).map(([category, label]) => (
        <Section key={category} title={label}>
          <div className={gridClass}>
            {presets
              .filter((theme) => theme.category === category)
              .map((theme) => (
                <ThemeCard key={theme.id} skin={theme.skin} />
              ))}
          </div>
        </Section>
      ))}
      {isSaving && <SaveThemeDialog onClose={() => setSaving(false)} />}
    </div>
  )
}

interface ThemeCardProps {
  skin: Skin
  badge?: ReactNode
  /** Further entries of its menu. */
  children?: ReactNode
}

/** A look at a glance, to take with one press. */
function ThemeCard({ skin, badge, children }: ThemeCardProps) {
  const { setSkin, canChoose } = useSkin()
  const { hue, chroma } = surfaceTones[skin.colors.surfaces]
  const ground = (lightness: number) => `oklch(${lightness} ${0.008 * chroma} ${hue})`
  return (
    <Card className="flex flex-col gap-3 p-0">
      <div
        aria-hidden
        className="flex h-20 overflow-hidden rounded-t-lg border-b"
        style={{ background: ground(0.98) }}
      >
        <div className="w-1/3" style={{ background: ground(0.93) }} />
        <div className="flex flex-1 flex-col justify-center gap-2 px-4">
          {['w-3/4', 'w-1/2'].map((width) => (
            <div
              key={width}
              className={`h-2.5 ${width}`}
              style={{
                background: skin.colors.primary,
                borderRadius: Math.min(skin.radius.base, 5),
              }}
            />
          ))}
        </div>
      </div>
      <div className="min-w-0 px-3">
        <h3 className="truncate font-medium">{skin.name}</h3>
        <p className="truncate text-muted-foreground text-xs">{skin.description || '\u00A0'}</p>
        {badge}
      </div>
      <div className="mt-auto flex items-center justify-between px-3 pb-3">
        <Button variant="outline" size="sm" disabled={!canChoose} onClick={() => setSkin(skin)}>
          Use
        </Button>
        <DropdownMenu
          align="end"
          trigger={
            <IconButton icon={MoreHorizontal} label={`Actions for ${skin.name}`} size="icon-sm" />
          }
        >
          <MenuItem
            icon={Download}
            onClick={() => {
              saveJson(skinFileName(skin.name, 'theme'), themeText(skin))
              toast.success('Theme downloaded')
            }}
          >
            Download
          </MenuItem>
          {children}
        </DropdownMenu>
      </div>
    </Card>
  )
}
