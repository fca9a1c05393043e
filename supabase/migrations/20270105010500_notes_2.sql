-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.search_form(p_text text) returns text
language sql immutable set search_path = '' as $$
  select case when octet_length(p_text) = length(p_text) then lower(p_text) else translate(lower(p_text),
    'àáâãäåāăąçćčďđèéêëēėęěğìíîïīįıłñńňòóôõöøōőřśšşșťțùúûüūůűųýÿźżž',
    'aaaaaaaaacccddeeeeeeeegiiiiiiilnnnoooooooorssssttuuuuuuuuyyzzz') end
$$;

create or replace function app.place_of(p_word text, p_texts text) returns integer
language sql immutable set search_path = '' as $$
  select position(app.search_form(substr(written, 2, length(written) - 2)) in app.search_form(p_texts))
  from cast(to_json(p_word) as text) written
$$;
set check_function_bodies = on;
-- End of the functions.
