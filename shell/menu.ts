import type { MenuItem, MenuRole } from './platform/platform.ts'

const roles = (...names: (MenuRole | 'separator')[]): MenuItem[] =>
  names.map((name) => (name === 'separator' ? name : { role: name }))

/** The suite's menu; the other products have none. */
export function createApplicationMenu(productName: string, os: NodeJS.Platform): MenuItem[] {
  const isMac = os === 'darwin'
  const appMenu: MenuItem = {
    label: productName,
    items: roles(
      'about',
      'separator',
      'services',
      'separator',
      'hide',
      'hideOthers',
      'unhide',
      'separator',
      'quit',
    ),
  }
  return [
    ...(isMac ? [appMenu] : []),
    { label: 'File', items: roles(isMac ? 'close' : 'quit') },
    {
      label: 'Edit',
      items: roles('undo', 'redo', 'separator', 'cut', 'copy', 'paste', 'selectAll'),
    },
    {
      label: 'View',
      items: [
        ...roles('reload', 'forceReload', 'toggleDevTools', 'separator'),
        ...roles('resetZoom', 'zoomIn', 'zoomOut', 'separator', 'togglefullscreen'),
      ],
    },
    {
      label: 'Window',
      items: isMac ? roles('minimize', 'zoom', 'separator', 'front') : roles('minimize', 'close'),
    },
  ]
}
