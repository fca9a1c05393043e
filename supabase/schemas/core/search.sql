-- A text as it is searched: in small letters, and without accents, so that "Zurich" finds "Zürich". Each letter
-- stays one, and keeps its place.
create or replace function app.search_form(p_text text) returns text
language sql immutable set search_path = '' as $$
  select case when octet_length(p_text) = length(p_text) then lower(p_text) else translate(lower(p_text),
    'àáâãäåāăąçćčďđèéêëēėęěğìíîïīįıłñńňòóôõöøōőřśšşșťțùúûüūůűųýÿźżž',
    'aaaaaaaaacccddeeeeeeeegiiiiiiilnnnoooooooorssssttuuuuuuuuyyzzz') end
$$;

-- A word as it stands in a list of texts, which has its quotation marks escaped.
create or replace function app.sought_form(p_word text) returns text language sql immutable set search_path = '' as $$
  select app.search_form(substr(written, 2, length(written) - 2)) from cast(to_json(p_word) as text) written
$$;

-- Where a word stands in a list of texts; 0 where it doesn't.
create or replace function app.place_of(p_word text, p_texts text) returns integer
language sql immutable set search_path = '' as $$
  select position(app.sought_form(p_word) in app.search_form(p_texts))
$$;

create or replace function app.has_words(p_texts text, p_words text[]) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(bool_and(position(app.sought_form(word) in t.texts) > 0), false)
  from (select app.search_form(p_texts) as texts offset 0) t cross join unnest(p_words) word
$$;

-- What a text says around the words, or else around one of them, with its pieces joined again.
create or replace function app.excerpt(p_texts text, p_words text[]) returns text
language sql immutable set search_path = '' as $$
  select replace(replace(replace(btrim(substr(p_texts, greatest(2, place - 40), 160), '["] '), '", "', ' '), '\"', '"'), '\n', ' ')
  from unnest(array_to_string(p_words, ' ') || p_words) with ordinality o (word, n), app.place_of(word, p_texts) place
  where place > 0 order by n limit 1
$$;
