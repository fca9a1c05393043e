-- Puts a workspace's app icons back as a backup holds them, and gives the style that it was made with. Of two
-- icons for one app, the later was there when the backup was made, and not yet saved.
create or replace function public.emblaro_restore_backup(p_backup_id uuid) returns jsonb
language plpgsql set search_path = '' as $$
declare v_backup public.emblaro_backups;
begin
  select * into v_backup from public.emblaro_backups where id = p_backup_id;
  if not found then
    raise exception 'This backup is no longer there.' using errcode = 'P0002';
  end if;
  if not v_backup.workspace_id = any (app.my_workspaces('editor')) then
    raise exception 'Only editors change the icons of this workspace.' using errcode = '42501';
  end if;
  delete from public.emblaro_icon_overrides where workspace_id = v_backup.workspace_id;
  insert into public.emblaro_icon_overrides (workspace_id, app_id, override_type, image_url, svg_code, color_primary)
  select distinct on (icon ->> 'app_id') v_backup.workspace_id, icon ->> 'app_id',
    coalesce(icon ->> 'override_type', 'image'), icon ->> 'image_url', icon ->> 'svg_code', icon ->> 'color_primary'
  from jsonb_array_elements(v_backup.icon_data) with ordinality as entry (icon, place)
  where icon ->> 'app_id' is not null
  order by icon ->> 'app_id', place desc;
  return v_backup.style_config;
end $$;
select app.offer('public.emblaro_restore_backup(uuid)', 'authenticated');
