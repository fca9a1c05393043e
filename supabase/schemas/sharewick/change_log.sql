-- Many rows added at once, as by an import, are one entry. What a company starts with is no change.
create or replace function app.log_added() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_words text := replace(tg_argv[0], '_', ' ');
begin
  insert into public.sharewick_audit_log (company_id, entity_type, entity_id, action, summary)
  select company_id, tg_argv[0], case when count(*) = 1 then min(id::text)::uuid end, 'create',
    case when count(*) = 1 then 'Added ' || v_words || ': ' || min(to_jsonb(added) ->> tg_argv[1])
      else 'Added ' || count(*) || ' entries: ' || v_words end
  from added
  where exists (select from public.sharewick_companies c where c.id = company_id and c.created_at < now())
  group by company_id;
  return null;
end $$;

-- The values before and after. Columns that other entries tell of, or that only follow, are left out.
create or replace function app.log_changed() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old jsonb := to_jsonb(old);
  v_new jsonb := case when tg_op = 'UPDATE' then to_jsonb(new) end;
  v_subject text := replace(tg_argv[0], '_', ' ') || coalesce(': ' || (coalesce(v_new, v_old) ->> tg_argv[1]), '');
  v_fields text[];
begin
  if tg_op = 'UPDATE' then
    select array_agg(key order by key) into v_fields from jsonb_each(v_new)
    where value is distinct from v_old -> key
      and key <> all (tg_argv[2]::text[] || array['created_at', 'updated_at']);
    if v_fields is null then return null; end if;
    select jsonb_object_agg(key, v_old -> key), jsonb_object_agg(key, v_new -> key) into v_old, v_new
    from unnest(v_fields) key;
  end if;
  insert into public.sharewick_audit_log
    (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields)
  -- A company that is being deleted has no log left to keep.
  select id, tg_argv[0], old.id, lower(tg_op), case tg_op when 'UPDATE' then 'Changed ' else 'Removed ' end || v_subject,
    v_old, v_new, coalesce(v_fields, '{}')
  from public.sharewick_companies where id = old.company_id;
  return null;
end $$;

-- Archiving, restoring and moving a holder to another class are easy to overlook among the fields of
-- a change, so each has an entry in words of its own.
create or replace function app.log_easily_missed_change() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_type text := tg_argv[0];
  v_new jsonb := to_jsonb(new);
  v_old jsonb := to_jsonb(old);
  v_label text := v_new ->> tg_argv[1];
  v_names text[];
begin
  -- A company that is being deleted empties links on its way out; there is no log left to keep.
  if not exists (select from public.sharewick_companies where id = new.company_id) then return new; end if;
  if (v_old ->> 'archived_at' is null) <> (v_new ->> 'archived_at' is null) then
    insert into public.sharewick_audit_log
      (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields)
    values (
      new.company_id, v_type, new.id, 'update',
      case when v_new ->> 'archived_at' is null then 'Restored ' else 'Archived ' end
        || replace(v_type, '_', ' ') || coalesce(': ' || v_label, ''),
      jsonb_build_object('archived_at', v_old -> 'archived_at'),
      jsonb_build_object('archived_at', v_new -> 'archived_at'),
      array['archived_at']
    );
  end if;
  if v_type = 'shareholder' and v_old ->> 'share_class_id' is distinct from v_new ->> 'share_class_id' then
    select array_agg(coalesce(
      (select c.name from public.sharewick_share_classes c where c.id = id.value::uuid),
      case when id.value is null then 'Unassigned' else 'Unknown class' end) order by id.position)
    into v_names
    from (values (1, v_old ->> 'share_class_id'), (2, v_new ->> 'share_class_id')) as id (position, value);
    insert into public.sharewick_audit_log
      (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields)
    values (
      new.company_id, v_type, new.id, 'update',
      'Reassigned ' || v_label || ': ' || v_names[1] || ' → ' || v_names[2],
      jsonb_build_object('share_class_id', v_old -> 'share_class_id'),
      jsonb_build_object('share_class_id', v_new -> 'share_class_id'),
      array['share_class_id']
    );
  end if;
  return new;
end $$;
