import { escapeHtml } from '../text.ts'

interface Properties {
  title: string
  company?: string | null
  /** The moment it tells as that of its making, as "2027-01-31T00:00:00Z". Without one, all files tell the same. */
  moment?: string
}

/** What a workbook says of itself. Two exports of the same figures are the same file. */
export function workbookProperties({
  title,
  company,
  moment = '2000-01-01T00:00:00Z',
}: Properties) {
  const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
  const office = 'http://schemas.openxmlformats.org'
  const types = 'application/vnd.openxmlformats'
  const at = (name: string) =>
    `<dcterms:${name} xsi:type="dcterms:W3CDTF">${moment}</dcterms:${name}>`
  const files = {
    'docProps/core.xml': `${head}<cp:coreProperties xmlns:cp="${office}/package/2006/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"><dc:title>${escapeHtml(title)}</dc:title><dc:creator>Fiscora</dc:creator><cp:lastModifiedBy>Fiscora</cp:lastModifiedBy>${at('created')}${at('modified')}</cp:coreProperties>`,
    'docProps/app.xml': `${head}<Properties xmlns="${office}/officeDocument/2006/extended-properties"><Company>${escapeHtml(company ?? '')}</Company></Properties>`,
  }
  return {
    files: {
      write: { files: () => files },
      transform: {
        '[Content_Types].xml': {
          insert: () =>
            `<Override PartName="/docProps/core.xml" ContentType="${types}-package.core-properties+xml"/><Override PartName="/docProps/app.xml" ContentType="${types}-officedocument.extended-properties+xml"/>`,
        },
        '_rels/.rels': {
          insert: () =>
            `<Relationship Id="rId-core" Type="${office}/package/2006/relationships/metadata/core-properties" Target="docProps/core.xml"/><Relationship Id="rId-app" Type="${office}/officeDocument/2006/relationships/extended-properties" Target="docProps/app.xml"/>`,
        },
      },
    },
  }
}
