-- An answer that is put off has an id of its author's, so that two tries store it once.
grant insert (id) on public.assistra_scheduled_messages to authenticated;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_words(p_text text) returns text language sql immutable set search_path = '' as $$
  select case when octet_length(p_text) = length(p_text) then lower(p_text)
    else regexp_replace(app.search_form(p_text), '([\u3005-\u3007\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff])', ' \1 ', 'g') end
$$;

create or replace function public.assistra_find_tickets(p_workspace_id uuid, p_text text, p_most int default 100)
returns table (ticket_id uuid, excerpt text) language plpgsql stable security definer set search_path = '' as $$
declare
  v_text constant text := app.search_form(left(trim(p_text), 200));
  -- "#12" is a ticket, not a word. Signs without blanks between them stand in their order.
  v_plain constant tsquery := case when v_text !~ '^#\d+$' then (
    select string_agg(query::text, ' & ')::tsquery from (
      select case when app.assistra_words(word) <> word then phraseto_tsquery('simple', app.assistra_words(word))
        else plainto_tsquery('simple', word) end as query
      from regexp_split_to_table(v_text, '\s+') word) q
    where numnode(query) > 0) end;
  -- People search while they type the last word.
  v_query constant tsquery := case when numnode(v_plain) > 0 then (v_plain::text || ':*')::tsquery end;
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return query
    with found as (
      select t.id, null::text as words from public.assistra_tickets t
      where t.workspace_id = p_workspace_id and v_text ~ '^#?\d{1,9}$' and t.ticket_number = ltrim(v_text, '#')::int
      union all
      (select t.id, null from public.assistra_tickets t
      where to_tsvector('simple', app.assistra_words(t.subject)) @@ v_query and t.workspace_id = p_workspace_id limit 2000)
      union all
      (select t.id, c.email from public.assistra_contacts c join public.assistra_tickets t on t.contact_id = c.id
      where to_tsvector('simple', app.assistra_words(c.name || ' ' || coalesce(c.email, ''))) @@ v_query
        and c.workspace_id = p_workspace_id limit 2000)
      union all
      (select m.ticket_id, m.body from public.assistra_messages m
      where to_tsvector('simple', app.assistra_words(left(m.body, 20000))) @@ v_query and m.workspace_id = p_workspace_id limit 2000)
    )
    select t.id, (select left(regexp_replace(
        substr(f.words, greatest(1, strpos(app.search_form(f.words), split_part(v_text, ' ', 1)) - 40)), '\s+', ' ', 'g'), 160)
      from found f where f.id = t.id order by f.words is not null limit 1)
    from public.assistra_tickets t where t.id in (select id from found)
    order by t.updated_at desc, t.id limit least(p_most, 500);
end $$;

select app.offer('public.assistra_find_tickets(uuid,text,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- Words as the search knows them now.
drop index if exists public.assistra_contacts_to_tsvector_idx, public.assistra_tickets_to_tsvector_idx, public.assistra_messages_to_tsvector_idx;
create index on public.assistra_contacts using gin (to_tsvector('simple', app.assistra_words(name || ' ' || coalesce(email, '')))) with (fastupdate = off);
create index on public.assistra_tickets using gin (to_tsvector('simple', app.assistra_words(subject))) with (fastupdate = off);
create index on public.assistra_messages using gin (to_tsvector('simple', app.assistra_words(left(body, 20000)))) with (fastupdate = off);
