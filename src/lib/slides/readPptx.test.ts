import { strToU8, zipSync } from 'fflate'
import PptxGenJS from 'pptxgenjs'
import { expect, it } from 'vitest'
import { readPptx } from './readPptx.ts'

it('reads texts, shapes, tables, charts and notes as what they are', async () => {
  const file = new PptxGenJS()
  file.title = 'Results'
  file.layout = 'LAYOUT_WIDE'
  const page = file.addSlide()
  page.background = { color: '102030' }
  page.addNotes('Say hello')
  const words = [
    { text: 'Plain and ' },
    { text: 'very bold words', options: { bold: true } },
    { text: ' aloud', options: { fontSize: 42 } },
  ]
  page.addText(words, {
    ...{ x: 1, y: 1, w: 5, h: 1, fontSize: 24, color: 'AA0000', align: 'center', margin: 0 },
  })
  page.addShape('chevron', { x: 0, y: 3, w: 2, h: 1, fill: { color: '00AA00' }, rotate: 90 })
  page.addTable(
    [
      [{ text: 'A', options: { bold: true } }, { text: 'B' }],
      [{ text: '1' }, { text: '2' }],
    ],
    { x: 1, y: 4, w: 4, fontFace: 'Lora', fontSize: 19, border: { color: 'AABBCC' } },
  )
  page.addChart('bar', [{ name: 'Sales', labels: ['Q1', 'Q2'], values: [3, 5.5] }], {
    x: 7,
    y: 1,
    w: 5,
    h: 4,
    catAxisLabelFontSize: 13,
    catAxisLabelFontFace: 'Lora',
  })
  const { title, slides } = readPptx((await file.write({ outputType: 'uint8array' })) as Uint8Array)
  expect(title).toBe('Results')
  expect(slides).toHaveLength(1)
  const [slide] = slides
  expect(slide).toMatchObject({
    notes: 'Say hello',
    background: { type: 'solid', value: '#102030' },
  })
  const [text, shape, table, chart] = slide!.elements
  expect(text).toMatchObject({
    ...{ type: 'text', x: 144, y: 144, width: 720, height: 144 },
    content: {
      text: 'Plain and very bold words aloud',
      html: 'Plain and <b>very bold words</b><big><big><big> aloud</big></big></big>',
    },
    style: { fontWeight: 'normal', fontSize: 48, color: '#aa0000', textAlign: 'center' },
  })
  expect(shape).toMatchObject({
    type: 'shape',
    rotation: 90,
    content: { shapeType: 'chevron' },
    style: { fill: '#00aa00' },
  })
  expect(table!.content.rows).toMatchObject([
    [{ text: 'A', bold: true }, { text: 'B' }],
    [{ text: '1' }, { text: '2' }],
  ])
  const look = { fontFamily: 'Lora' }
  expect(table!.style).toMatchObject({ ...look, fontSize: 38, borderColor: '#aabbcc' })
  expect(chart!.style).toMatchObject({ ...look, fontSize: 26 })
  expect(chart!.content).toMatchObject({
    chartType: 'bar',
    data: { labels: ['Q1', 'Q2'], datasets: [{ label: 'Sales', values: [3, 5.5] }] },
  })
})

const presentation = `<p:presentation xmlns:p="p" xmlns:r="r"><p:sldIdLst><p:sldId r:id="rId1"/></p:sldIdLst></p:presentation>`
const links = (target: string, more = '') =>
  `<Relationships><Relationship Id="rId1" Type="x/slide" Target="${target}"${more}/></Relationships>`
const picture = `<p:sld xmlns:p="p" xmlns:a="a" xmlns:r="r"><p:cSld><p:spTree><p:pic><p:blipFill><a:blip r:embed="rId1"/></p:blipFill>
  <p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></a:xfrm></p:spPr></p:pic></p:spTree></p:cSld></p:sld>`
const packed = (files: Record<string, string | Uint8Array>) =>
  zipSync(
    Object.fromEntries(
      Object.entries(files).map(([name, content]) => [
        name,
        typeof content === 'string' ? strToU8(content) : content,
      ]),
    ),
  )

it('follows no picture out of the file', () => {
  const deck = (more: string) =>
    readPptx(
      packed({
        'ppt/presentation.xml': presentation,
        'ppt/_rels/presentation.xml.rels': links('slides/slide1.xml'),
        'ppt/slides/slide1.xml': picture,
        'ppt/slides/_rels/slide1.xml.rels': links(
          more ? 'http://169.254.169.254/key' : '../media/a.png',
          more,
        ),
      }),
    ).slides[0]!.elements
  expect(deck('')).toMatchObject([{ type: 'image', content: { src: 'media:ppt/media/a.png' } }])
  expect(deck(' TargetMode="External"')).toEqual([])
})

it('goes on to join what connectors join, and leaves out what somebody hid', () => {
  const shape = (id: number, x: number, more = '') =>
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}"${more}/></p:nvSpPr><p:spPr><a:xfrm><a:off x="${x}" y="0"/><a:ext cx="100" cy="100"/></a:xfrm>
    <a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></p:spPr></p:sp>`
  const line = (ends: string) =>
    `<p:cxnSp><p:nvCxnSpPr><p:cNvPr id="9"/><p:cNvCxnSpPr>${ends}</p:cNvCxnSpPr></p:nvCxnSpPr><p:spPr>
    <a:xfrm><a:off x="100" y="50"/><a:ext cx="200" cy="0"/></a:xfrm><a:prstGeom prst="bentConnector3"/>
    <a:ln w="9"><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill><a:tailEnd type="triangle"/></a:ln></p:spPr></p:cxnSp>`
  const size = '<p:sldSz cx="1920" cy="1080"/><p:sldIdLst>'
  const { slides } = readPptx(
    packed({
      'ppt/presentation.xml': presentation.replace('<p:sldIdLst>', size),
      'ppt/_rels/presentation.xml.rels': links('slides/slide1.xml'),
      'ppt/slides/slide1.xml': `<p:sld xmlns:p="p" xmlns:a="a"><p:cSld><p:spTree>${shape(2, 0)}${shape(3, 300)}${shape(4, 600, ' hidden="1"')}
        ${line('<a:stCxn id="2" idx="3"/><a:endCxn id="3" idx="1"/>')}${line('')}</p:spTree></p:cSld></p:sld>`,
    }),
  )
  const heads = { startArrow: 'none', endArrow: 'arrow' }
  expect(slides[0]!.elements).toMatchObject([
    { key: '2' },
    { key: '3' },
    {
      type: 'connector',
      content: {
        ...{ sourceId: '2', targetId: '3', lineType: 'elbow' },
        ...{ sourceAnchor: 'right', targetAnchor: 'left' },
      },
      style: { ...heads, strokeColor: '#00ff00' },
    },
    { type: 'shape', content: { shapeType: 'freeform' }, style: heads },
  ])
})

it('refuses what would unpack to more than fits, and what is no presentation', () => {
  const bomb = packed({ 'ppt/presentation.xml': new Uint8Array(70 * 1024 * 1024) })
  expect(bomb.length).toBeLessThan(200_000)
  expect(() => readPptx(bomb)).toThrow('too much')
  expect(() => readPptx(strToU8('no archive'))).toThrow('no PowerPoint file')
  expect(() => readPptx(packed({ 'word/document.xml': '<a/>' }))).toThrow('no PowerPoint file')
})
