import { type Cell, cellText } from '../findings.ts'

/** Scrolls sideways under its first column. */
export const Table = ({ columns, rows }: { columns: readonly string[]; rows: readonly Cell[][] }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: keys must be able to scroll it
  <div class="an-table" tabIndex={0}>
    <table>
      <thead>
        <tr>
          {columns.map((column, at) => (
            <th key={at} scope="col">
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(([first = '', ...cells], row) => (
          <tr key={row}>
            <th scope="row">{cellText(first)}</th>
            {cells.map((cell, at) => (
              <td key={at}>{typeof cell === 'string' ? cell : <mark class={cell.mark}>{cell.text}</mark>}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)
