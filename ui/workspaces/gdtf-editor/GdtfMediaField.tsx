/*
 * Shows the file that an attribute names, as a model or an image, and for images lets it be added,
 * replaced or removed. One predicate tells which attributes have such a part, and the component
 * then picks the form.
 */
import { ImagePlus, X } from 'lucide-react';
import { gdtfKindLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { Key } from '../../shared';
import { useEdit, useEditorSlice } from './context';
import { FileKey } from './FileKey';
import { ModelMediaField } from './ModelMediaField';
import { assetUrl, checkImage, findImageAsset, imageAccept, namesImage, removeImage, setImage } from './media';
import { useFile } from './use-file';

const namesModel = ({ tag }: GdtfNode, name: string) => tag === 'Model' && name === 'File';

/**
 * To be asked before GdtfMediaField is drawn: that component takes everything except a model's
 * File for an image and doesn't check again.
 */
export const namesFiles = (node: GdtfNode, name: string) => namesModel(node, name) || namesImage(node, name);

/** The files that an attribute names, below its field. */
export function GdtfMediaField({ node, name }: { node: GdtfNode; name: string }) {
  return namesModel(node, name) ? <ModelMediaField model={node} /> : <ImageField node={node} name={name} />;
}

function ImageField({ node, name }: { node: GdtfNode; name: string }) {
  const edit = useEdit();
  const takeFile = useFile();
  const document = useEditorSlice((state) => state.document);
  // Looked up again with each document. While it is undefined, a caption replaces the picture, the
  // key says "Add image" and there is nothing to remove. The changes below work on the document
  // handed to them, not on this one.
  const path = findImageAsset(document, name, attributeOf(node, name));
  return (
    <div className="media-field">
      <span className="slot-picture">
        {path === undefined ? (
          <span className="caption">No image linked</span>
        ) : (
          <img src={assetUrl(document.assets, path)} alt={`${gdtfKindLabel(name)} preview`} />
        )}
      </span>
      <div>
        <FileKey
          icon={ImagePlus}
          accept={imageAccept(name)}
          onFile={(chosen) =>
            takeFile(
              chosen,
              (file) => checkImage(name, file),
              (current, file, data) => setImage(current, node, name, file, data),
            )
          }
        >
          {path === undefined ? 'Add image' : 'Replace image'}
        </FileKey>
        {path !== undefined && (
          <Key look="quiet" icon={X} onClick={() => edit((document) => removeImage(document, node, name))}>
            Remove image
          </Key>
        )}
      </div>
    </div>
  );
}
