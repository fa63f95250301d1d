/*
 * Lists the mesh files linked to a model and shows one drawing for each view, with keys to add,
 * replace or remove them. A chosen file goes through takeFile together with a check, and a
 * callback then turns the current document into one with the file set. Removals go through edit in
 * the same manner, so nothing is changed in place here.
 */
import { Box, ImagePlus, X } from 'lucide-react';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { IconKey, Key } from '../../shared';
import { useEdit, useEditorSlice } from './context';
import { FileKey } from './FileKey';
import {
  assetUrl,
  checkDrawing,
  checkMesh,
  type DrawingView,
  drawingBox,
  drawingViews,
  modelDrawing,
  modelMeshes,
  placeInDrawing,
  readDrawing,
  removeDrawing,
  removeMesh,
  setDrawing,
  setMesh,
} from './media';
import { useFile } from './use-file';

/** The body of a model, and how it looks in drawings. */
export function ModelMediaField({ model }: { model: GdtfNode }) {
  const edit = useEdit();
  const takeFile = useFile();
  const document = useEditorSlice((state) => state.document);
  const meshes = modelMeshes(document, model);
  // Called with a path, this replaces that mesh; called without one, it adds the first. The inner
  // callback works on the document handed to it and not on the one from this render, since reading
  // a file takes time.
  const chooseMesh = (replaced?: string) => (chosen: File) =>
    takeFile(chosen, checkMesh, (current, file, data) => setMesh(current, model, replaced, file, data));
  // The accept list only narrows the file picker, and people can get around it, so checkMesh is
  // passed along as well.
  const accept = '.glb,.gltf,.3ds,model/gltf-binary,model/gltf+json';
  return (
    <div className="model-media">
      <h4>3D model files</h4>
      <p className="note">Attach a GLB, GLTF or 3DS mesh to this model. The mesh filename is linked automatically.</p>
      {meshes.map((path) => (
        <div key={path} className="model-file">
          <span title={path}>{path}</span>
          <FileKey icon={Box} accept={accept} onFile={chooseMesh(path)}>
            Replace model file
          </FileKey>
          <IconKey
            look="quiet"
            icon={X}
            label="Remove model file"
            onClick={() => edit((document) => removeMesh(document, model, path))}
          />
        </div>
      ))}
      {meshes.length === 0 && (
        <FileKey icon={Box} accept={accept} onFile={chooseMesh()}>
          Add 3D model file
        </FileKey>
      )}
      <div className="media-pair">
        {drawingViews.map((view) => (
          <Drawing key={view.folder} model={model} view={view} />
        ))}
      </div>
    </div>
  );
}

function Drawing({ model, view }: { model: GdtfNode; view: DrawingView }) {
  const edit = useEdit();
  const takeFile = useFile();
  const document = useEditorSlice((state) => state.document);
  const path = modelDrawing(document, model, view);
  // A missing or empty offset reads as '0', which is why this uses || and not ??.
  const [x, y] = view.offsets.map((name) => attributeOf(model, name) || '0');
  // The box gives the frame its proportions and also places the insertion point, so the mark keeps
  // its spot on the drawing at any displayed size.
  const box = drawingBox(readDrawing(document.assets, path));
  // An offset that is not a number puts the mark at 0, while the note below still shows the text
  // as stored. The chosen file's own name is not passed on to setDrawing, only its data.
  return (
    <figure className="media">
      <figcaption>{`${view.title} SVG`}</figcaption>
      <div className="media-frame low">
        {path === undefined ? (
          'No drawing linked'
        ) : (
          <div className="paper" style={{ aspectRatio: `${box.width} / ${box.height}` }}>
            <img src={assetUrl(document.assets, path)} alt="" />
            <i className="insertion-point still" style={placeInDrawing(box, Number(x) || 0, Number(y) || 0)} />
          </div>
        )}
      </div>
      <div className="media-keys">
        <FileKey
          icon={ImagePlus}
          accept=".svg,image/svg+xml"
          onFile={(chosen) =>
            takeFile(chosen, checkDrawing, (current, _, data) => setDrawing(current, model, view, data))
          }
        >
          {path === undefined ? 'Add SVG' : 'Replace SVG'}
        </FileKey>
        {path !== undefined && (
          <Key icon={X} onClick={() => edit((document) => removeDrawing(document, model, path))}>
            Remove SVG
          </Key>
        )}
      </div>
      <p className="note">{`${view.offsets[0]}: ${x} · ${view.offsets[1]}: ${y}`}</p>
    </figure>
  );
}
