-- People look for a page by what it says, not only by its name.
alter table public.pages add column search_text text generated always as
  (jsonb_path_query_array(content_tiptap, 'strict $.** ? (@.type == "text" && exists (@.text)).text')::text) stored;

-- Where a word stands in a list of texts, which has its quotation marks escaped; 0 where it doesn't.
create function app.place_of(p_word text, p_texts text) returns integer
language sql immutable set search_path = '' as $$
  select position(lower(substr(written, 2, length(written) - 2)) in lower(p_texts))
  from cast(to_json(p_word) as text) written
$$;

create function app.has_words(p_texts text, p_words text[]) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(bool_and(app.place_of(word, p_texts) > 0), false) from unnest(p_words) word
$$;

-- What a text says around the words, or else around one of them, with its pieces joined again.
create function app.excerpt(p_texts text, p_words text[]) returns text
language sql immutable set search_path = '' as $$
  select replace(replace(replace(btrim(substr(p_texts, greatest(2, place - 40), 160), '["] '), '", "', ' '), '\"', '"'), '\n', ' ')
  from unnest(array_to_string(p_words, ' ') || p_words) with ordinality o (word, n), app.place_of(word, p_texts) place
  where place > 0 order by n limit 1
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
