-- People look for a page by what it says, not only by its name.
alter table public.pages add column search_text text generated always as
  (jsonb_path_query_array(content_tiptap, 'strict $.** ? (@.type == "text").text')::text) stored;

-- What a text says around the words, or else around one of them. The pieces that the list of its texts
-- holds it in are joined again.
create function app.excerpt(p_texts text, p_words text[]) returns text
language sql immutable set search_path = '' as $$
  select replace(replace(replace(btrim(substr(p_texts, greatest(2, place - 40), 160), '["] '), '", "', ' '), '\"', '"'), '\n', ' ')
  from unnest(array_to_string(p_words, ' ') || p_words) with ordinality o (word, n),
    position(lower(word) in lower(p_texts)) place
  where place > 0 order by n limit 1
$$;

-- Words as they stand within a list of texts: a quotation mark is escaped there.
create function app.has_words(p_text text, p_words text[]) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(bool_and(position(lower(substr(w, 2, length(w) - 2)) in lower(p_text)) > 0), false)
  from (select to_json(word)::text w from unnest(p_words) word) written
$$;

-- The pages that hold all words in their title or text, those with them in the title first.
create function public.search_pages(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, icon text, excerpt text)
language sql stable set search_path = '' as $$
  select p.id, p.title, p.icon, app.excerpt(p.search_text, p_words)
  from public.pages p
  where p.workspace_id = p_workspace_id and p.deleted_at is null and p.title <> '__gridmere_databases__'
    and app.has_words(concat_ws(' ', p.title, p.search_text), p_words)
  order by app.has_words(p.title, p_words) desc, p.updated_at desc, p.id limit 20
$$;
select app.offer('public.search_pages(uuid, text[])', 'authenticated');

create function public.search_documents(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, excerpt text)
language sql stable set search_path = '' as $$
  select d.id, d.title, app.excerpt(d.search_text, p_words)
  from public.scrivana_documents d
  where d.workspace_id = p_workspace_id
    and app.has_words(concat_ws(' ', d.title, d.search_text), p_words)
  order by app.has_words(d.title, p_words) desc, d.updated_at desc, d.id limit 20
$$;
select app.offer('public.search_documents(uuid, text[])', 'authenticated');
