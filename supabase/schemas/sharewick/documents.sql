-- A backup holds what people wrote for the company as well: scenarios, agreements and their templates.
create or replace function app.backup_tables() returns text[] language sql immutable set search_path = '' as $$
  select array[
    'share_classes', 'shareholders', 'shareholder_identities', 'funding_rounds', 'safes', 'option_grants', 'warrants',
    'transactions', 'vesting_events', 'board_seats', 'board_consents', 'valuations', 'snapshots', 'scenarios',
    'studio_templates', 'studio_drafts'
  ]
$$;

create or replace function app.guard_executed() returns trigger language plpgsql set search_path = '' as $$
begin
  if not old.company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins can reopen, replace or delete an executed document.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.guard_document_file() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.file_url is not distinct from old.file_url then return new; end if;
  if not public.may_use_files(array[app.stored_path(new.file_url)]) then
    raise exception 'This file belongs to a company whose records are closed to you.' using errcode = '42501';
  end if;
  return new;
end $$;
