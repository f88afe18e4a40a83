import { useNavigate } from "react-router";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { addressAsLeft } from "../../common/addressAsLeft.ts";
import { ReaderHeader } from "./ReaderHeader.tsx";

/** The header of the open book. */
export function ReaderHeaderContainer() {
  const navigate = useNavigate();
  const book = useReaderStore((state) => state.book);
  const goBack = () => {
    useReaderStore.getState().setAnchorService(null);
    navigate(addressAsLeft("/"));
  };
  return <ReaderHeader bookTitle={book?.title ?? ""} bookLanguage={book?.language} onBack={goBack} />;
}
