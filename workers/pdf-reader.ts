// Takes PDF documents apart. All of it is in the library, which listens as soon as it is loaded in a background thread.
import 'pdfjs-dist/legacy/build/pdf.worker.min.mjs';
