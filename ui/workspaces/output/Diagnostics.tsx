import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { outputStateOf } from '../../commands/output/output-state';

export function Diagnostics({ universe }: { universe: number }) {
  const app = useApp();
  const status = useSlice(app.output, ({ sendStatus }) => sendStatus);
  const usbStatus = useSlice(app.output, (state) => state.usbStatus);
  const interfaces = useSlice(app.show, ({ show }) => show.networkInterfaces);
  const universes = useSlice(app.show, ({ show }) => show.dmxUniverses);
  const routes = universes.flatMap(({ outputRoutes }) => outputRoutes.filter(({ enabled }) => enabled));
  const has = (wanted: string) => routes.some(({ protocol }) => protocol === wanted);
  const { refreshRate = 40 } = universes.find((entry) => entry.universe === universe) ?? universes[0] ?? {};

  const entries = [
    ['Selected discovery interfaces', interfaces.filter(({ discoveryEnabled }) => discoveryEnabled).length],
    ['Selected output interfaces', interfaces.filter(({ outputEnabled }) => outputEnabled).length],
    ['Active destinations', routes.length],
    ['DMX frame rate', `${refreshRate} fps`],
    ['Art-Net state', has('artnet') ? 'configured' : 'not routed'],
    ['sACN state', has('sacn') ? 'manual routes configured' : 'not routed'],
    ['USB DMX state', usbStatus],
  ];
  return (
    <section className="output-diagnostics">
      <h4>DMX Diagnostics</h4>
      <dl>
        <div>
          <dt>Output status</dt>
          <dd className={outputStateOf(status)}>{status}</dd>
        </div>
        {entries.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
