-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.capitra_room_token(p_link_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select token from public.capitra_room_links
  where id = p_link_id and workspace_id = any (app.my_workspaces('editor')) and workspace_id <> all (app.my_reduced_workspaces())
$$;

select app.offer('public.capitra_room_token(uuid)', 'authenticated');

create or replace function app.pactora_guard_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Somebody may be signing, or sending it, at this moment.
  perform from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id) for no key update;
  if exists (select from public.pactora_contracts c where id = coalesce(new.contract_id, old.contract_id) and (status = 'pending_signature'
    or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed')))
  then
    raise exception 'This contract is out to be signed, or signed: its parties stay as they are.' using errcode = 'PT409', detail = 'out';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.pactora_guard_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id) for no key update;
  if exists (
    select from public.pactora_contracts c where id = coalesce(new.contract_id, old.contract_id)
      and (status = 'pending_signature' or execution_date is not null
        or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed'))
      and case when tg_op = 'INSERT' then exists (select from public.pactora_attachments where contract_id = c.id and kind = 'contract')
        else coalesce((old.created_at at time zone app.workspace_zone(workspace_id))::date <= execution_date, true) end)
  then
    raise exception 'This contract is out to be signed, or signed: its file stays as it is.' using errcode = 'PT409', detail = 'out';
  end if;
  return coalesce(new, old);
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Investors' links open documents and ask for them in their name.
select app.hide_columns('public.capitra_room_links', 'token');
