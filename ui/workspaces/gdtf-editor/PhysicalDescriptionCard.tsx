/*
 * Turns the colour and spectrum data of a node into drawings, chosen by the tag of the node.
 * Colour spaces and gamuts share one chromaticity plot, colour samples become meters, and
 * measurements become a spectrum chart. Emitters and filters combine a wavelength bar with one
 * chart for each measurement. The components keep no state: they compute their coordinates from
 * the node on each render, and show a note or nothing where the data is missing.
 */
import { gdtfColourFromCie } from '../../../domain/gdtf/colour';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, ownText } from '../../../domain/gdtf-document/tree';
import { cssVariables } from '../../shared';
import { Card } from './Card';
import { type ChromaticityPoint, colourSpacePoints, gamutPoints, spectrumPoints } from './light-data';

/**
 * These tags get a card even when they hold no data yet, because most of their cards then say what
 * to add. Emitters and filters are left out, as they need a measurement or a wavelength first.
 */
const kinds = new Set(['ColorSpace', 'Gamut', 'CRIGroup', 'CRI', 'MeasurementPoint', 'Measurement']);

/** Whether there is anything to draw of the node. */
export const describesLight = (node: GdtfNode) =>
  kinds.has(node.tag) ||
  ((node.tag === 'Emitter' || node.tag === 'Filter') &&
    (childrenOf(node, 'Measurement').length > 0 || attributeOf(node, 'DominantWaveLength') !== ''));

/** What the numbers of colours and spectra mean. */
export function PhysicalDescriptionCard({ node }: { node: GdtfNode }) {
  switch (node.tag) {
    case 'ColorSpace': {
      const { mode, primaries, whitePoint } = colourSpacePoints(node);
      return (
        <Card title={`Colour space · ${mode}`}>
          {primaries.length > 0 ? (
            <ChromaticityPlot points={primaries} whitePoint={whitePoint} />
          ) : (
            <p className="note">Add primary coordinates to display the colour space.</p>
          )}
        </Card>
      );
    }
    case 'Gamut': {
      const points = gamutPoints(node);
      return (
        <Card title="Gamut">
          {points.length > 0 ? (
            <ChromaticityPlot points={points} />
          ) : (
            <p className="note">Add CIE xyY points to display the gamut.</p>
          )}
        </Card>
      );
    }
    // A group and a single sample share one component, which treats the single one as a list of
    // one.
    case 'CRIGroup':
    case 'CRI':
      return <ColourRendering node={node} />;
    case 'MeasurementPoint':
      return (
        <Card title="Wavelength">
          <WavelengthBar value={attributeOf(node, 'WaveLength')} />
        </Card>
      );
    case 'Measurement':
      return (
        <Card title="Spectral distribution">
          <SpectrumChart measurement={node} />
        </Card>
      );
    // Reached by emitters and filters, the other tags that describesLight lets through. The bar
    // draws nothing without a usable wavelength, so an emitter with measurements alone shows just
    // its charts.
    default: {
      const measurements = childrenOf(node, 'Measurement');
      const levelOf = (measurement: GdtfNode) => {
        const level = ownText(measurement, 'Physical') ?? '0';
        // Drops needless digits, so 50.000 reads as 50. Zero and text that is no number are both
        // falsy here and are shown as written.
        return Number(level) || level;
      };
      return (
        <Card title={measurements.length > 0 ? 'Spectral distribution' : 'Dominant wavelength'}>
          <WavelengthBar value={attributeOf(node, 'DominantWaveLength')} />
          {measurements.map((measurement) => (
            <div key={measurement.id}>
              <h4>{`At ${levelOf(measurement)}%`}</h4>
              <SpectrumChart measurement={measurement} />
            </div>
          ))}
        </Card>
      );
    }
  }
}

function ColourRendering({ node }: { node: GdtfNode }) {
  const isGroup = node.tag === 'CRIGroup';
  const samples = isGroup ? childrenOf(node, 'CRI') : [node];
  // The fallback is a number and a written value is text; both are only printed in the title.
  const temperature = ownText(node, 'ColorTemperature') ?? 6000;
  return (
    <Card title={isGroup ? `Colour rendering · ${temperature} K` : 'Colour rendering'}>
      {samples.length === 0 && <p className="note">Add colour sample values to display them.</p>}
      {samples.map((sample) => {
        const name = ownText(sample, 'CES') ?? 'CES01';
        // A missing index counts as 100. Text that is no number becomes NaN, which gives an empty
        // meter and a dash.
        const index = Number(ownText(sample, 'ColorRenderingIndex') ?? 100);
        const isNumber = Number.isFinite(index);
        return (
          <div key={sample.id} className="meter-row">
            <span>{name}</span>
            <meter aria-label={name} min={0} max={100} value={isNumber ? Math.min(100, Math.max(0, index)) : 0} />
            <b>{isNumber ? index : '—'}</b>
          </div>
        );
      })}
    </Card>
  );
}

interface ChromaticityPlotProps {
  points: readonly ChromaticityPoint[];
  whitePoint?: ChromaticityPoint;
}

/**
 * Maps CIE x from 0 to 1 onto 40 to 360 in the drawing, so 0.25 lands at 120.
 */
const plotX = (x: number) => 40 + 320 * x;
/**
 * Maps CIE y from 0 to 1 onto 340 up to 40, because SVG counts downwards; 0.25 lands at 265. The
 * grid, the axes and the tick positions depend on the same numbers and must change with these.
 */
const plotY = (y: number) => 340 - 300 * y;

function ChromaticityPlot({ points, whitePoint }: ChromaticityPlotProps) {
  // The points are joined in the order given, and the polygon closes itself. The white point is
  // not part of it and is drawn only as a dot.
  const outline = points.map(({ x, y }) => `${plotX(x)},${plotY(y)}`).join(' ');
  // One vertical and one horizontal line for each step: 0.2 gives x 104 and y 280.
  const grid = [0.2, 0.4, 0.6, 0.8].map((at) => `M${plotX(at)} 40V340M40 ${plotY(at)}H360`);
  const ticks: [number, number, string][] = [
    [34, 355, '0'],
    [356, 355, '1'],
    [26, 45, '1'],
  ];
  // Two points make a mere line and one point no outline at all. The names serve as keys, so they
  // have to differ within a plot. Each dot is coloured with a fixed luminance of 100, so its
  // colour depends on x and y alone.
  return (
    <>
      <svg className="chart square" viewBox="0 0 400 380" role="img" aria-label="CIE xy chromaticity coordinates">
        <path className="grid" d={grid.join('')} />
        <path className="axis" d="M40 40V340H360" />
        <path className="limit" d={`M${plotX(0)} ${plotY(1)}L${plotX(1)} ${plotY(0)}`} />
        {points.length > 1 && <polygon className={points.length > 2 ? 'area' : 'curve'} points={outline} />}
        {[...points, ...(whitePoint ? [whitePoint] : [])].map(({ x, y, name }) => (
          <g key={name}>
            <circle
              cx={plotX(x)}
              cy={plotY(y)}
              r={4}
              style={cssVariables({ colour: gdtfColourFromCie(`${x},${y},100`)?.hex })}
            />
            <text x={plotX(x) + 6} y={plotY(y) - 6}>
              {name}
            </text>
          </g>
        ))}
        {ticks.map(([x, y, text]) => (
          <text key={`${x} ${y}`} x={x} y={y}>
            {text}
          </text>
        ))}
        <text x={180} y={370}>
          CIE x
        </text>
        <text x={-205} y={16} transform="rotate(-90)">
          CIE y
        </text>
      </svg>
      <p className="note">
        CIE xy coordinates; the diagram shows the defined points, not the boundary of human vision.
      </p>
    </>
  );
}

/**
 * Three significant digits, passed through Number to remove exponents and trailing zeros: 1234
 * gives 1.23e+3 and then 1230, and 0.5 stays 0.5 instead of 0.500.
 */
const formatEnergy = (value: number) => String(Number(value.toPrecision(3)));

function SpectrumChart({ measurement }: { measurement: GdtfNode }) {
  const points = spectrumPoints(measurement);
  const [first] = points;
  const last = points.at(-1);
  // An empty list has neither end, and the scales below need both.
  if (!first || !last) {
    return (
      <p className="note">No spectral measurements defined. Add measurement points to show the wavelength graph.</p>
    );
  }
  // The axis covers at least 360 to 780 nm and grows when the points go beyond. The first and last
  // points are taken as the lowest and highest, so this relies on rising wavelengths. The width is
  // at least 420, so the division below never meets zero.
  const start = Math.min(360, first.wavelength);
  const end = Math.max(780, last.wavelength);
  // The tiny start value keeps a spectrum of zeros from dividing by zero; its line then lies on
  // the base.
  const largest = points.reduce((most, { energy }) => Math.max(most, energy), 1e-9);
  // With the usual axis one nanometre is one unit: 550 gives 52 + 190 = 242.
  const x = (wavelength: number) => 52 + ((wavelength - start) / (end - start)) * 420;
  // The base is at 155 and the largest energy at 30, so half of it is at 92.5.
  const y = (energy: number) => 155 - (energy / largest) * 125;
  const line = points.map(({ wavelength, energy }) => `${x(wavelength)},${y(energy)}`).join(' ');
  // References to a gradient are looked up in the whole page, and an emitter may show several
  // charts, so each needs its own id.
  const id = `spectrum-${measurement.id}`;
  // The gradient is placed in chart units from 380 to 780 nm, not stretched over the filled shape,
  // so a colour stays at its wavelength even when the spectrum covers a small part. The shape
  // starts and ends on the base line at 155 to close the area below the curve.
  return (
    <svg className="chart" viewBox="0 0 500 205" role="img" aria-label="Spectral energy by wavelength in nanometres">
      <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={x(380)} x2={x(780)} y1="0" y2="0">
        {rainbow.map(([at, colour]) => (
          <stop key={at} offset={`${at}%`} stopColor={colour} />
        ))}
      </linearGradient>
      {[0, 0.5, 1].map((part) => (
        <g key={part}>
          <path className="limit" d={`M52 ${y(largest * part)}H472`} />
          <text x={46} y={y(largest * part) + 4} textAnchor="end">
            {formatEnergy(largest * part)}
          </text>
        </g>
      ))}
      <polygon
        fill={`url(#${id})`}
        opacity={0.75}
        points={`${x(first.wavelength)},155 ${line} ${x(last.wavelength)},155`}
      />
      <polyline className="curve" points={line} />
      {points.length < 200 &&
        points.map(({ wavelength, energy }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: several points may be alike, and none has a state
          <circle key={place} cx={x(wavelength)} cy={y(energy)} r={1.6} />
        ))}
      <text x={52} y={174}>
        {start}
      </text>
      <text x={472} y={174} textAnchor="end">
        {end}
      </text>
      <text x={52} y={16}>
        Energy (W/m²/nm)
      </text>
      <text x={262} y={196} textAnchor="middle">
        Wavelength (nm)
      </text>
    </svg>
  );
}

/** The colours from 380 to 780 nm, as the bar shows them. */
const rainbow: readonly (readonly [percent: number, colour: string])[] = [
  [0, '#1a0030'],
  [12, '#3b00c8'],
  [20, '#0036ff'],
  [28, '#00b4ff'],
  [34, '#00e07a'],
  [43, '#6cf000'],
  [50, '#ffe400'],
  [56, '#ff7a00'],
  [64, '#ff1a00'],
  [78, '#b00000'],
  [100, '#200000'],
];

/**
 * Built once when the module loads, so it has to stand below the colour list it reads.
 */
const gradient = `linear-gradient(90deg, ${rainbow.map(([at, colour]) => `${colour} ${at}%`).join(', ')})`;

function WavelengthBar({ value }: { value: string }) {
  // Number turns blank text into 0, which would show as 0 nm, so blank text is made NaN and draws
  // nothing.
  const wavelength = value.trim() ? Number(value) : Number.NaN;
  if (!Number.isFinite(wavelength)) return null;
  // Beyond these ends the marker would leave the bar, so only the note remains. Inside, the 400 nm
  // width makes a quarter of the distance the percentage: 580 nm is at 50%.
  const isVisible = wavelength >= 380 && wavelength <= 780;
  return (
    <>
      <div className="spectrum-bar" style={{ background: gradient }}>
        {isVisible && <i style={{ left: `${(wavelength - 380) / 4}%` }} />}
      </div>
      <p className="note">
        {`${wavelength} nm${isVisible ? '' : ' · outside the visible range shown'} · visible range approximately 380–780 nm`}
      </p>
    </>
  );
}
