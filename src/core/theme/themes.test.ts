import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { readNamedIcon } from '../icons/iconNames.ts'
import { skinSheet } from './skinSheet.ts'
import { defaultSkin, readSkin } from './skins.ts'
import { themePresets } from './themePresets.ts'

it('makes a sheet of checked values alone, which fetches nothing', () => {
  expect(skinSheet(defaultSkin)).toBe('')
  expect(skinSheet(readSkin({}))).toBe('')
  const wicked = {
    name: 'x } body { background: url(https://example.com)',
    colors: { primary: 'url(https://example.com/a)', surfaces: 'constructor' },
    typography: { font: 'url(x)', size: 400 },
    radius: { base: '6px; background: url(//x)', preset: '</style>' },
    effects: { glass: true, shadows: '}', animations: false },
    branding: { appName: 'X', logo: 'https://example.com/track.png' },
    iconPack: '__proto__',
  }
  const skin = readSkin(wicked)
  expect(skinSheet(skin)).not.toMatch(/url|https|<|body|constructor/)
  expect(skin.branding.logo).toBe('')
  expect(readSkin({ branding: { logo: 'mdi:home' } }).branding.logo).toBe('mdi:home')
  expect(readNamedIcon('mdi:home|#3B82F6|url(https://example.com/a.svg#b)')).toEqual({
    iconName: 'mdi:home',
    primaryColor: '#3B82F6',
  })
  for (const preset of themePresets) expect(readSkin(preset.skin)).toEqual(preset.skin)
})

let backend: TestBackend
let people: Record<'owner' | 'viewer' | 'stranger', TestUser>
let workspaceId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ;({ people, workspaceId } = await backend.people())
})
afterAll(() => backend.close())

it('keeps a theme with its owner, or with its workspace, whose admins decide', async () => {
  const { owner, viewer, stranger } = people
  const add = async (who: TestUser, whose: { user_id?: string; workspace_id?: string }) => {
    const row = { name: 'Ocean', skin: {}, ...whose }
    const { data, error } = await who.client.from('huewell_themes').insert(row).select().single()
    return error ? error.code : data.id
  }
  const count = async (who: TestUser) =>
    (await who.client.from('huewell_themes').select('id')).data?.length
  await add(viewer, { user_id: viewer.id })
  expect(await add(viewer, { user_id: owner.id })).toBe('42501')
  expect(await add(viewer, { workspace_id: workspaceId })).toBe('42501')
  expect(await add(owner, {})).toBe('42501')
  const shared = await add(owner, { workspace_id: workspaceId })
  expect([await count(owner), await count(viewer), await count(stranger)]).toEqual([1, 2, 0])

  const apply = async (who: TestUser, p_theme_id: string | null) => {
    const asked = { p_workspace_id: workspaceId, p_theme_id: p_theme_id as string }
    return (await who.client.rpc('apply_theme', asked)).error?.code
  }
  expect(await apply(viewer, shared)).toBe('42501')
  expect(await apply(stranger, null)).toBe('42501')
  expect(await apply(owner, shared)).toBeUndefined()
  const other = await add(owner, { workspace_id: workspaceId })
  expect(await apply(owner, other)).toBeUndefined()
  const { data } = await viewer.client.from('huewell_themes').select('id').eq('is_applied', true)
  expect(data).toEqual([{ id: other }])
  await viewer.client.from('huewell_themes').delete().eq('id', other)
  expect(await count(owner)).toBe(2)
})
