import { type ReactNode, useId } from 'react';
import { clampPercent } from '../../../domain/core/numbers';
import type { BeamKind } from '../../../domain/palettes/look';

const AXIS = 22;
const END = 108;

/** Widens from `start` on: half as high as it says at either end. */
function beam(start: number, near: number, far: number, end = END): string {
  return `${start},${AXIS - near} ${end},${AXIS - far} ${end},${AXIS + far} ${start},${AXIS + near}`;
}

interface BeamIllustrationProps {
  kind: BeamKind;
  /** 0 to 100: how wide, how far, how strong. */
  width: number;
  title: string;
}

/** A lamp from the side, and what a palette does to its beam. */
export function BeamIllustration({ kind, width, title }: BeamIllustrationProps) {
  const Beam = beams[kind] ?? PlainBeam;
  return (
    <svg className="beam-illustration" viewBox="0 0 120 44" role="img" aria-label={title}>
      <title>{title}</title>
      <Beam amount={clampPercent(width) / 100} />
      <rect className="body" x="4" y="13" width="14" height="18" rx="3" />
      <rect className="lens" x="17" y="16" width="4" height="12" rx="1.5" />
    </svg>
  );
}

interface BeamProps {
  amount: number;
}

function PlainBeam({ children }: { children?: ReactNode }) {
  return (
    <>
      <polygon className="outer" points={beam(22, 2, 13)} />
      <polygon className="inner" points={beam(22, 1.4, 8.84)} />
      {children}
    </>
  );
}

function Zoom({ amount }: BeamProps) {
  const far = 3 + amount ** 0.8 * 17;
  const span = Math.max(3, 0.72 * far);
  return (
    <>
      <polygon className="outer" points={beam(22, 2, far)} />
      <polygon className="inner" points={beam(22, 1.4, Math.max(2, 0.68 * far))} />
      <path
        className="mark"
        d={`M94 ${AXIS - span}V${AXIS + span}M91 ${AXIS - span + 3}l3-3 3 3M91 ${AXIS + span - 3}l3 3 3-3`}
      />
    </>
  );
}

function Frost({ amount }: BeamProps) {
  const id = useId();
  if (amount < 0.01) return <PlainBeam />;
  const strength = amount ** 0.7;
  const layers = [
    { name: 'halo', far: 17, blur: 5, opacity: 0.2 + 0.35 * strength },
    { name: 'outer', far: 13, blur: 3.25, opacity: 0.28 },
    { name: 'inner', far: 8.84, blur: 1.9, opacity: 0.62 - 0.2 * strength },
  ];
  return layers.map(({ name, far, blur, opacity }) => (
    <g key={name}>
      <filter id={`${id}${name}`} x="-20%" y="-60%" width="140%" height="220%">
        <feGaussianBlur stdDeviation={blur * strength} />
      </filter>
      <polygon fill="currentColor" points={beam(22, 2, far)} opacity={opacity} filter={`url(#${id}${name})`} />
    </g>
  ));
}

function Iris({ amount }: BeamProps) {
  const corners = Array.from({ length: 6 }, (_, corner) => {
    const angle = (corner * Math.PI) / 3;
    return `${34 + 9 * Math.cos(angle)},${AXIS + 9 * Math.sin(angle)}`;
  });
  return (
    <PlainBeam>
      <polygon className="blade" points={corners.join(' ')} />
      <circle className="opening" cx="34" cy={AXIS} r={1.5 + 5.8 * amount} />
    </PlainBeam>
  );
}

function Focus({ amount }: BeamProps) {
  const x = 29 + 77 * amount;
  return (
    <PlainBeam>
      <path className="mark" d={`M${x - 9} ${AXIS}h18M${x} ${AXIS - 9}v18`} />
      <circle className="mark" cx={x} cy={AXIS} r="6" />
      <circle className="opening" cx={x} cy={AXIS} r="1.8" />
    </PlainBeam>
  );
}

function Strobe() {
  const height = (x: number) => 2 + (11 * (x - 22)) / 86;
  const slices: [number, number][] = [
    [22, 36],
    [43, 57],
    [64, 78],
    [85, 103],
  ];
  return slices.map(([from, to]) => (
    <polygon key={from} className="inner" points={beam(from, height(from), height(to), to)} />
  ));
}

const Shutter = () => (
  <PlainBeam>
    <path className="blade" d="M49 2h17l-3 15H52zM49 42h17l-3-15H52z" />
  </PlainBeam>
);

const Prism = () => (
  <>
    <polygon className="outer" points={beam(22, 2, 4, 42)} />
    {[-13, 0, 13].map((rise) => (
      <polygon
        key={rise}
        className="inner"
        points={`54,${AXIS - 1.5} ${END},${AXIS + rise - 4} ${END},${AXIS + rise + 4} 54,${AXIS + 1.5}`}
      />
    ))}
    <polygon className="blade" points={`40,${AXIS} 48,${AXIS - 9} 56,${AXIS} 48,${AXIS + 9}`} />
  </>
);

const Open = () => (
  <PlainBeam>
    <ellipse className="opening" cx="107" cy={AXIS} rx="4" ry="13" />
  </PlainBeam>
);

const beams: Partial<Record<BeamKind, (props: BeamProps) => ReactNode>> = {
  zoom: Zoom,
  frost: Frost,
  iris: Iris,
  focus: Focus,
  strobe: Strobe,
  shutter: Shutter,
  prism: Prism,
  open: Open,
};
