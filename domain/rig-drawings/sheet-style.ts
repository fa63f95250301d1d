import { inkColour } from './svg';

const line = '#64748b';

/**
 * The look of all sheets, in millimetres. They are read at arm's length, in bad light, from a tired black and white
 * printer: one pen for one thing, and nothing that must be read is lighter than the slate of the headings. Digits are of
 * their natural width; with equal widths they are lost to a search in the printed document.
 */
export const sheetStyle = `
text{font-family:Sheet,Inter,Arial,sans-serif;font-stretch:92%;fill:${inkColour}}
.fixture-label{font-size:2px;font-weight:600;font-stretch:112%}
.fixture-label.number{font-weight:800;fill:#fff}
.fixture-label.address{font-weight:800}
.fixture-label.supply{font-weight:500}
.fixture-legend-leader{fill:none;stroke:${line};stroke-width:.18;stroke-dasharray:1 1}
.object-label{font-size:2.4px;fill:#4b5563}
.box-title{font-size:3px;font-weight:800;letter-spacing:.12px;fill:${line}}
.key-row{font-size:2.55px;font-weight:600}
.table-header{font-size:1.75px;font-weight:800}
.table-cell{font-size:1.9px;font-weight:550;font-stretch:100%}
.table-cell.id{font-weight:900}
.table-line{stroke:${line};stroke-width:.22}
.table-alt{fill:#f1f5f9}
.table-head-bg{fill:#dbe3ea}
.plan-box{fill:#fff;stroke:${inkColour};stroke-width:.32}
.schedule-outline,.outer-border,.drawing-frame{fill:none;stroke:${inkColour};stroke-width:.32}
.sheet-title{font-size:5px;font-weight:800}
.drawing-type{font-size:2.8px;font-weight:700;letter-spacing:.1px}
.viewpoint{font-size:4.2px;font-weight:800}
.title-label{font-size:1.8px;font-weight:800;fill:${line}}
.title-value{font-size:3px;font-weight:700}
.title-meta{font-size:2.15px;font-weight:550;fill:#374151}
.sheet-number{font-size:7px;font-weight:800}
.heavy-box{fill:#fff;stroke:${inkColour};stroke-width:.28}
.heavy-line{stroke:${inkColour};stroke-width:.24}
.dimension-line{fill:none;stroke:#0f172a;stroke-width:.32}
.dimension-text{font-size:2.4px;font-weight:700}
.elevation-label{font-size:2.7px;font-weight:700}
.ground-line{stroke:${inkColour};stroke-width:.55}
.stage-side{font-size:2.7px;font-weight:800;text-anchor:middle}
.sheet-note{font-size:2.7px;font-weight:800}
.lamp-number{font-weight:800}
.object-label,.elevation-label,.dimension-text,.sheet-note{paint-order:stroke;stroke:#fff;stroke-width:.7px;stroke-linejoin:round}
.dimension-text{stroke-width:.2px;text-anchor:middle}
`;
