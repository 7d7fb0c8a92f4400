import './figures.css'

/** A few figures side by side, each above its name. */
export const Figures = ({ figures }: { figures: Readonly<Record<string, string | number>> }) => (
  <dl class="m-counts games-figures">
    {Object.entries(figures).map(([name, figure]) => (
      <div key={name}>
        <dt>{name}</dt>
        <dd>{figure}</dd>
      </div>
    ))}
  </dl>
)
