-- Which version an investor read; unknown of earlier visits.
alter table public.capitra_room_visits add column version int;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.capitra_open_room(p_link_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_room_links;
  v_round public.capitra_rounds;
  v_reader public.capitra_investors;
begin
  select * into strict v from public.capitra_room_links where id = p_link_id;
  v_reader := app.capitra_reader(v);
  if v_reader.id is null then raise exception 'This data room is closed.' using errcode = 'PT410'; end if;
  select * into strict v_round from public.capitra_rounds where id = v.round_id;
  update public.capitra_room_links set opened_at = coalesce(opened_at, now()) where id = v.id;
  return jsonb_build_object(
    'company', coalesce(nullif(v_round.details ->> 'company', ''), (select name from public.workspaces where id = v.workspace_id)),
    'round', v_round.name,
    'reader', v_reader.name,
    'documents', (
      select coalesce(jsonb_agg(jsonb_build_object('id', d.id, 'name', d.name, 'category', d.category, 'size', d.file_size,
        'version', d.version, 'access', d.access, 'is_open', app.capitra_may_open(v, d),
        -- Refused ones, too: to ask once more would reach nobody.
        'is_asked', exists (select from public.capitra_room_requests where document_id = d.id and investor_id = v.investor_id))
        order by d.category, d.name, d.id), '[]')
      from app.capitra_room_documents(v) d));
end $$;

select app.offer('public.capitra_open_room(uuid)', 'service_role');

create or replace function public.capitra_open_document(p_link_id uuid, p_document_id uuid, p_action text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id;
  if v.id is null or not app.capitra_may_open(v_link, v) then return null; end if;
  select * into strict v_investor from public.capitra_investors where id = v_link.investor_id;
  -- A new version is another text, which they haven't read yet.
  v_is_first := not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and coalesce(version, 1) = v.version);
  -- Whoever loads a page again and again reads it once.
  if not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and action = p_action
      and version = v.version and created_at > now() - interval '10 minutes')
  then
    insert into public.capitra_room_visits (workspace_id, round_id, document_id, version, investor_id, link_id, action)
    values (v.workspace_id, v.round_id, v.id, v.version, v_investor.id, v_link.id, p_action);
  end if;
  if v_is_first then
    perform app.happened(v_investor, 'document_viewed', array[app.first_here(v.workspace_id, v_link.created_by)],
      jsonb_build_object('by', v_investor.name, 'notice', format('%s opened “%s”', v_investor.name, v.name) || case when v.version > 1 then format(', version %s', v.version) else '' end,
        'document', v.name));
  end if;
  return jsonb_build_object('path', v.workspace_id || '/capitra/' || v.file_key, 'file_name', v.file_name, 'file_type', v.file_type,
    'access', v.access, 'reader', v_investor.name, 'email', v_investor.email);
end $$;

select app.offer('public.capitra_open_document(uuid,uuid,text)', 'service_role');

create or replace function app.capitra_count_version() returns trigger language plpgsql set search_path = '' as $$
begin
  new.version := old.version + (new.file_key <> old.file_key)::int;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger count_version before update on public.capitra_documents for each row execute function app.capitra_count_version();
