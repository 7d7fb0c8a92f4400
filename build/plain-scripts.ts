/**
 * Lists the modules that are also served as plain scripts, and turns short rows into `PlainScript`
 * objects. `buildSite` picks from that list and hands each entry to `buildScript`, which bundles
 * `module` from the source root, writes it to `address` and puts the export `name` on the page, or
 * into `module.exports` where there is one. The address also decides when a script is built: if
 * `only` is given without `scripts`, just those under `pe/m/shell/` are.
 */
export interface PlainScript {
  /** Where the site serves it. */
  address: string
  /** Its file under `src/`. */
  module: string
  /** The export that it puts on the page. */
  name: string
}

/**
 * The tuple makes the compiler demand three strings in each row, but it can't notice two of them
 * swapped.
 */
type Row = [address: string, module: string, name: string]

/**
 * The name must be spelled exactly as its module exports it, since `buildScript` writes it into
 * both the entry and the footer; a name that the module lacks fails the build. It becomes a global
 * on the page, and the address an output path, so both must be unique among scripts that meet. The
 * first row, for example, becomes `pe/fitness-core.js`, which sets `globalThis.FitCore`.
 * `buildSite` builds the scripts side by side, so the order of the rows promises nothing.
 */
const rows: Row[] = [
  ['pe/fitness-core.js', 'pe/fitness/fitness-core.ts', 'FitCore'],
  ['pe/fitness-rule-package.js', 'pe/fitness/fitness-rule-package.ts', 'PEFitnessRulePackage'],
  ['pe/fitness-task-core.js', 'pe/fitness-task/fitness-task.ts', 'PE_FITNESS_TASK'],
  ['pe/fitness-bound-calculator.js', 'pe/fitness/fitness-bound-calculator.ts', 'PEFitnessBoundCalculator'],
  ['pe/lib/fitness-derive-data.js', 'pe/fitness/tables/derive-data.ts', 'PE_DERIVE'],
  ['pe/lib/fitness-lookup-data.js', 'pe/fitness/tables/lookup-data.ts', 'PE_LOOKUP'],
  ['pe/fitness-analysis.js', 'pe/analysis/statistics/fitness-analysis.ts', 'PE_FITNESS_ANALYSIS'],
  ['pe/fitness-evidence.js', 'pe/analysis/statistics/fitness-evidence.ts', 'PE_FITNESS_EVIDENCE'],
  ['pe/entrance-standards.js', 'pe/entrance/entrance-standards.ts', 'PE_ENTRANCE_STANDARDS'],
  ['pe/standard-file-core.js', 'pe/standard-file/standard-file-core.ts', 'PE_STANDARD_FILE'],
  ['pe/final-score-core.js', 'pe/final/published/score.ts', 'PE_FINAL_SCORE'],
  ['pe/final-app-utils.js', 'pe/final/published/app-utils.ts', 'PE_FINAL_APP_UTILS'],
  ['pe/m/final-batch-transfer.js', 'pe/final/published/batch-transfer.ts', 'PE_M_FINAL_BATCH_TRANSFER'],
  ['pe/entrance-core.js', 'pe/entrance/entrance-core.ts', 'PE_ENTRANCE_CORE'],
  ['pe/entrance-rule.js', 'pe/entrance/entrance-rule.ts', 'PE_ENTRANCE_RULE'],
  ['pe/class-tools-core.js', 'pe/class-tools/class-tools-core.ts', 'ClassToolsCore'],
  ['pe/quiz-question-bank.js', 'pe/quiz/question-bank.ts', 'PE_QUIZ_QUESTIONS'],
  ['pe/m/analysis-history.js', 'pe/analysis/history/pe-m-history.ts', 'PE_M_HISTORY'],
  ['pe/report-html.js', 'pe/report/pe-report.ts', 'PE_REPORT'],
  ['pe/detailed-data.js', 'pe/report/detailed/pe-detailed-data.ts', 'PE_DETAILED_DATA'],
  ['pe/detailed-report.js', 'pe/report/detailed/pe-detailed-report.ts', 'PE_DETAILED_REPORT'],
  ['pe/points-core.js', 'pe/points/pe-points.ts', 'PE_POINTS'],
  ['pe/team-core.js', 'pe/team/team-core.ts', 'TeamCore'],
  ['pe/m/quick-cmd-core.js', 'pe/quick-command/quick-cmd.ts', 'QUICK_CMD'],
  ['pe/m/team-cloud.js', 'pe/team-cloud/pe-team-cloud.ts', 'PE_TEAM_CLOUD'],
  ['pe/my-workbench-host.js', 'pe/workbench-host/pe-my-workbench.ts', 'PE_MY_WORKBENCH'],
  ['pe/admin-dashboard.js', 'pe/admin/pe-admin-dash.ts', 'PE_ADMIN_DASH'],
  ['pe/pe-tour.js', 'pe/tour/pe-tour.ts', 'PE_TOUR'],
  ['pe/pe-tour-content.js', 'pe/tour/pe-tour-content.ts', 'PE_TOUR_CONTENT'],
  ['pe/m/local-transfer.js', 'pe/m/hub/transfer/local-transfer.ts', 'PE_M_LOCAL_TRANSFER'],
  ['pe/m/shell/error-banner.js', 'pe/m/shell/errors/early-banner.ts', 'stopErrorBanner'],
  ['pe/m/shell/final-error-panel.js', 'pe/m/pages/final/error-panel.ts', 'showFinalPageError'],
  ['pe/m/shell/analysis-error-lines.js', 'pe/m/pages/analysis/error-lines.ts', 'showAnalysisError'],
  ['pe/m/shell/error-card.js', 'pe/m/shell/errors/early-card.ts', 'showPageError'],
]

/** What is loaded by its address, without modules: cores for the teacher's computer, and what precedes a page. */
export const plainScripts: PlainScript[] = rows.map(([address, module, name]) => ({ address, module, name }))
