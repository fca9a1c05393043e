-- What everyone is told while the system is closed; nothing while it is open.
create or replace function app.maintenance_message() returns text language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select nullif(trim(value ->> 'maintenanceMessage'), '') from public.app_settings where key = 'system_settings'),
    'We''re performing scheduled maintenance. Please check back soon.')
  from public.admin_feature_flags where key = 'maintenance_mode' and enabled
$$;

-- After how many hours people sign in anew, where somebody chose that.
create or replace function app.session_hours() returns int language sql stable security definer set search_path = '' as $$
  select app.whole(value ->> 'maxSessionHours') from public.app_settings where key = 'security_settings'
$$;

-- Whether there is anything to check at all: the embedded host asks once, and again when something here changes.
create or replace function app.is_guarded() returns boolean language sql stable security definer set search_path = '' as $$
  select app.maintenance_message() is not null or app.session_hours() is not null
$$;

-- Sees each request first: before the API of a hosted project reads it, and in the embedded host.
create or replace function app.check_request() returns void language plpgsql stable security definer set search_path = '' as $$
declare
  v_hours constant int := app.session_hours();
  v_message constant text := app.maintenance_message();
  v_since timestamptz;
begin
  if auth.role() = 'service_role' then return; end if;
  if v_hours is not null then
    select to_timestamp(max((m ->> 'timestamp')::float8)) into v_since
    from jsonb_array_elements(app.list(auth.jwt() -> 'amr')) m where jsonb_typeof(m) = 'object';
    if v_since < now() - v_hours * interval '1 hour' then
      raise exception 'Your session has ended. Sign in again.' using errcode = 'PT401', detail = 'session_ended';
    end if;
  end if;
  if v_message is not null and not public.is_super_admin() then
    raise exception '%', v_message using errcode = 'PT503', detail = 'maintenance';
  end if;
end $$;

create or replace function app.tell_gate() returns trigger language plpgsql set search_path = '' as $$
begin
  notify gate;
  return null;
end $$;

create or replace function app.log_flag() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_admin('setting_updated', 'feature_flag', new.id::text, jsonb_build_object('key', new.key, 'enabled', new.enabled));
  return null;
end $$;
