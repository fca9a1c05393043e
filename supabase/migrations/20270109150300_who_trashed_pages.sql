-- Whoever still has the page open sees who put it into the trash.
alter table public.pages add column deleted_by uuid references auth.users (id) on delete set null;
create index on public.pages (deleted_by) where deleted_by is not null;
select app.stamp('public.pages', '{updated_at,deleted_at}');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.open_records(p_ids uuid[]) returns table (id uuid, is_open boolean)
language plpgsql stable set search_path = '' as $$
declare v_kind text;
begin
  for v_kind in select kind from app.kept_records loop
    return query execute format('select k, exists (select from public.%I r where r.id = k) and %s from app.existing_records(%L, $1) k',
      v_kind, case v_kind when 'workspaces' then 'nullif(k = any (app.my_workspaces()), false)' else 'true' end, v_kind) using p_ids;
  end loop;
end $$;

select app.offer('public.open_records(uuid[])', 'authenticated');

create or replace function app.place_page() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_is_moved constant boolean := tg_op = 'INSERT' or new.parent_id is distinct from old.parent_id;
begin
  if tg_op = 'UPDATE' and new.workspace_id <> old.workspace_id then
    raise exception 'A page stays in its workspace.' using errcode = '42501';
  end if;
  if tg_op = 'UPDATE' and new.deleted_at is distinct from old.deleted_at then
    new.deleted_by := case when new.deleted_at is not null then auth.uid() end;
  end if;
  -- Taken out of the trash while the page above it stays there, it would be nowhere to be seen.
  if tg_op = 'UPDATE' and old.deleted_at is not null and new.deleted_at is null
    and exists (select from public.pages where id = new.parent_id and deleted_at is not null)
  then
    new.parent_id := null;
    new.space := case when old.private_to is null then 'workspace' else 'private' end;
    new.private_to := old.private_to;
    return new;
  end if;
  if new.parent_id is null then
    new.private_to := case when new.space = 'private' then
      case when tg_op = 'UPDATE' then coalesce(old.private_to, new.created_by) else new.created_by end end;
    if new.space = 'private' and new.private_to is null then
      raise exception 'Only who made this page can make it private.' using errcode = '42501';
    end if;
    return new;
  end if;
  if tg_op = 'UPDATE' and v_is_moved then
    -- Two moves at once could put each page below the other.
    perform from public.workspaces where id = new.workspace_id for no key update;
    if exists (
      with recursive above as (
        select id, parent_id from public.pages where id = new.parent_id
        union select p.id, p.parent_id from public.pages p join above a on p.id = a.parent_id
      ) select from above where id = new.id
    ) then
      raise exception 'A page can''t be moved below itself.' using errcode = '23514';
    end if;
  end if;
  select private_to into new.private_to from public.pages where id = new.parent_id;
  -- Below someone's private page it is out of everyone else's sight, as if it had been made private.
  if tg_op = 'UPDATE' and v_is_moved and new.private_to is not null
    and new.private_to is distinct from old.private_to and new.private_to is distinct from new.created_by
  then
    raise exception 'Only who made this page can make it private.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.
