import { textOf } from '../../../../../kit/plain-data.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { IdentityLease } from '../../../../analysis/lease.ts'
import type { IdentityClient } from '../identity/identity.ts'
import { type Archive, type ArchiveEnv, openArchive, V2_PREFIX } from './archive.ts'
import { buildCardSvg, CARD_WIDTH } from './card.ts'
import { buildText, fileNameOf, type SavedAnalysisReport } from './report.ts'

/** `ok` says that a download began. Whether the file was kept, the platform never tells. */
type ReportExportResult = { saved: false; cancelled: false } & (
  | { ok: true; initiated: true; fileName: string; size: number }
  | { ok: false; initiated: false; error: string }
)

/** What the exports need of the web view. */
export interface ReportFiles {
  /** The drawing as a PNG of this width; null when it cannot be encoded. */
  picture(svg: string, width: number): Promise<Blob | null>
  download(file: Blob, name: string): void
}

export interface SavedReportsDeps {
  env: ArchiveEnv
  identity: Pick<IdentityClient, 'run'> | undefined
  files: ReportFiles
}

export type SavedReports = ReturnType<typeof createSavedReports>

type Named = Pick<SavedAnalysisReport, 'id'> | null | undefined

/**
 * The reports that a teacher keeps on this phone. Each call may name the lease under which the page drew what it
 * shows, and then refuses to act for anybody else.
 */
export function createSavedReports({ env, identity, files }: SavedReportsDeps) {
  async function guarded<T>(
    expected: IdentityLease | undefined,
    work: (archive: Archive, check: () => void) => T | Promise<T>,
  ): Promise<T> {
    expected?.check()
    if (!identity) throw new Error('请先在 APP 登录教师账号')
    return identity.run((lease) => {
      const check = () => {
        lease.check()
        expected?.check()
        if (expected && expected.key !== lease.key) throw new Error('教师或学校已切换，请重新操作')
      }
      check()
      return work(openArchive(env, lease, check), check)
    })
  }

  /** What leaves the phone is the stored copy, never the caller's. */
  const exporting =
    (ending: 'txt' | 'png', makeFile: (report: SavedAnalysisReport) => Promise<Blob>) =>
    (named: Named, expected?: IdentityLease) =>
      guarded(expected, async (archive, check): Promise<ReportExportResult> => {
        const report = named && archive.read(named.id)
        if (!report) throw new Error('报告不存在或不属于当前教师和学校')
        let wordless = ending === 'png' ? '图片生成失败' : '本机不支持文件生成'
        try {
          const file = await makeFile(report)
          const fileName = fileNameOf(report, ending)
          wordless = '下载失败'
          check()
          files.download(file, fileName)
          return { ok: true, initiated: true, saved: false, cancelled: false, fileName, size: file.size }
        } catch (failure) {
          const error = errorText(failure, wordless)
          return { ok: false, initiated: false, saved: false, cancelled: false, error }
        }
      })

  async function textFile(report: SavedAnalysisReport): Promise<Blob> {
    if (typeof Blob !== 'function') throw new Error('本机不支持文件生成')
    return new Blob([buildText(report)], { type: 'text/plain;charset=utf-8' })
  }

  async function pictureFile(report: SavedAnalysisReport): Promise<Blob> {
    const card = buildCardSvg(report)
    if (!card) throw new Error('内容不足以生成图片')
    const picture = await files.picture(card, CARD_WIDTH)
    if (!picture) throw new Error('图片生成失败')
    return picture
  }

  return {
    /** Where reports stood before they had owners. Nobody can tell whose they are, so it is left alone. */
    KEY: 'mingtai.pe-m-analysis-reports.v1',
    V2_PREFIX,
    saveReport: (
      kind: string,
      title?: string,
      scope?: object,
      content?: string,
      meta?: object,
      expected?: IdentityLease,
    ) =>
      guarded(expected, (archive) =>
        archive.add({
          kind,
          title: textOf(title),
          scope: scope ?? {},
          content: textOf(content),
          meta: meta ?? {},
        }),
      ),
    listReports: (expected?: IdentityLease) => guarded(expected, (archive) => archive.list()),
    readReport: (id: string, expected?: IdentityLease) => guarded(expected, (archive) => archive.read(id)),
    deleteReport: (id: string, expected?: IdentityLease) =>
      guarded(expected, (archive) => archive.remove(id)),
    buildText,
    exportText: exporting('txt', textFile),
    exportPng: exporting('png', pictureFile),
  }
}
