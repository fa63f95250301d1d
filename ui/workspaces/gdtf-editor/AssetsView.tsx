import { Box, FileText, RefreshCw, Trash2, Upload, X } from 'lucide-react';
import { lazy, Suspense, useEffect, useRef, useState } from 'react';
import { ownValue } from '../../../domain/core/maps';
import { setAsset } from '../../../domain/gdtf-document/archive';
import { DialogBackdrop, Field, Icon, IconKey } from '../../shared';
import { useEditor, useEditorSlice, useRun } from './context';
import { addAsset, replaceAsset } from './editor-files';
import { FileKey } from './FileKey';
import { assetUrl, extensionOf, lastSegment } from './media';
import { commit } from './session';

const GdtfModelPreview = lazy(() => import('./GdtfModelPreview'));

const isImage = (path: string) => ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg'].includes(extensionOf(path));
const isModel = (path: string) => ['glb', 'gltf', '3ds'].includes(extensionOf(path));

/** All files that the fixture brings along. */
export function AssetsView() {
  const session = useEditor();
  const run = useRun();
  const assets = useEditorSlice(({ document }) => document.assets);
  const [path, setPath] = useState('');
  const [viewed, view] = useState<string>();
  const remove = (own: string) => {
    if (own === viewed) view(undefined);
    commit(session, setAsset(session.store.getState().document, own, undefined));
  };
  return (
    <section className="panel assets-view" aria-label="Fixture assets">
      <div className="panel-body goes-on">
        <header className="assets-head">
          <h2>Fixture assets</h2>
          <p className="caption">Files included in this fixture.</p>
        </header>
        <div className="asset-tools">
          <Field label="Archive path">
            <input
              aria-label="Asset archive path"
              placeholder="models/gltf/body.glb"
              value={path}
              onChange={(event) => setPath(event.currentTarget.value)}
            />
          </Field>
          <FileKey
            icon={Upload}
            chooserLabel="Add asset file"
            onFile={(file) =>
              run(async () => {
                await addAsset(session, path, file);
                setPath('');
              })
            }
          >
            Add asset
          </FileKey>
        </div>
        <p className="note">
          Use wheels/ for gobos; models/gltf, gltf_low, gltf_high or 3ds for meshes; models/svg, svg_side and svg_front
          for drawings. Enter the matching filename without extension in the relevant object.
        </p>
        <div className="assets">
          {Object.keys(assets).map((own) => (
            <div key={own} className="asset">
              <button
                type="button"
                className="open-asset"
                aria-label={`Preview ${own}`}
                disabled={!isImage(own) && !isModel(own)}
                onClick={() => view(own)}
              >
                <AssetPicture path={own} />
              </button>
              <p title={own}>
                <span>{own.slice(0, own.lastIndexOf('/') + 1)}</span>
                {lastSegment(own)}
              </p>
              <div>
                <FileKey
                  look="quiet"
                  icon={RefreshCw}
                  accept={`.${extensionOf(own)}`}
                  aria-label={`Replace asset ${own}`}
                  title={`Replace ${own}`}
                  onFile={(file) => run(() => replaceAsset(session, own, file))}
                >
                  Replace
                </FileKey>
                <IconKey
                  look="quiet"
                  icon={Trash2}
                  label={`Remove asset ${own}`}
                  title={`Remove ${own}`}
                  onClick={() => run(() => remove(own))}
                />
              </div>
            </div>
          ))}
        </div>
      </div>
      {viewed !== undefined && <AssetWindow path={viewed} onClose={() => view(undefined)} />}
    </section>
  );
}

function AssetPicture({ path }: { path: string }) {
  const assets = useEditorSlice(({ document }) => document.assets);
  const data = ownValue(assets, path);
  const [picture, setPicture] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another file beside it changes no model
  useEffect(() => {
    if (!isModel(path) || data === undefined) return;
    let isGone = false;
    import('./model-view')
      .then(({ pictureOfModel }) => (isGone ? undefined : pictureOfModel({ path, data, assets }, 352, 248)))
      // The window of the file says what is wrong with it.
      .catch(() => undefined)
      .then((url) => !isGone && setPicture(url));
    return () => {
      isGone = true;
    };
  }, [path, data]);
  const url = isImage(path) ? assetUrl(assets, path) : picture;
  if (url) return <img src={url} alt="" loading="lazy" />;
  return (
    <span className="asset-format">
      <Icon of={isModel(path) ? Box : FileText} />
      {extensionOf(path).toUpperCase()}
    </span>
  );
}

function AssetWindow({ path, onClose }: { path: string; onClose(): void }) {
  const assets = useEditorSlice(({ document }) => document.assets);
  const panel = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      close.current();
    };
    document.addEventListener('keydown', press, true);
    return () => document.removeEventListener('keydown', press, true);
  }, []);
  return (
    <DialogBackdrop
      onPointerDown={({ target }) => {
        if (!panel.current?.contains(target as Node)) onClose();
      }}
    >
      <div
        ref={panel}
        role="dialog"
        tabIndex={-1}
        aria-modal="true"
        aria-label={`Asset preview: ${path}`}
        className="dialog-panel gdtf-asset-window"
      >
        <header>
          <h2>{path}</h2>
          <IconKey look="quiet" icon={X} label="Close asset preview" onClick={onClose} />
        </header>
        <div className="gdtf-asset-picture">
          {isImage(path) ? (
            <img src={assetUrl(assets, path)} alt={path} />
          ) : (
            <Suspense fallback={<p className="caption">Loading 3D preview…</p>}>
              <GdtfModelPreview path={path} data={ownValue(assets, path)} assets={assets} />
            </Suspense>
          )}
        </div>
      </div>
    </DialogBackdrop>
  );
}
