-- Someone may be filling in a field while its place is being changed, so the place alone is taken over.
create or replace function app.keep_field_value() returns trigger language plpgsql set search_path = '' as $$
begin
  new.value := case when tg_op = 'UPDATE' then old.value end;
  return new;
end $$;

create or replace function app.guard_field() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.inkseal_signers
    where document_id in (new.document_id, old.document_id) and status in ('signed', 'completed')
  ) then
    raise exception 'Someone has signed this agreement: its fields stay where they are.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

-- What the sender has filled in stands, unless they leave it to the signer.
create or replace function app.is_fixed(p_field public.inkseal_fields) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(trim(p_field.default_value) <> '' and not p_field.is_open
    and p_field.field_type not in ('signature', 'initials', 'date_signed')
    and (p_field.field_type, p_field.default_value) <> ('checkbox', 'false'), false)
$$;

-- The value of a field as it is kept, or a reason why it can't be.
create or replace function app.checked_value(p_field public.inkseal_fields, p_value text, p_day text) returns text
language plpgsql stable set search_path = '' as $$
begin
  -- The signer's own day, which may be one off from that of the server.
  if p_field.field_type = 'date_signed' then
    return case when p_day ~ '^\d{4}-\d\d-\d\d$'
      and p_day between (current_date - 1)::text and (current_date + 1)::text then p_day else current_date::text end;
  end if;
  if coalesce(trim(p_value), '') = '' then return null; end if;
  if p_field.field_type in ('signature', 'initials') then
    if p_value ~ '^data:image/(png|jpeg);base64,[A-Za-z0-9+/=]+$' and length(p_value) <= 700000 then return p_value; end if;
  elsif p_field.field_type = 'checkbox' then
    if p_value in ('true', 'false') then return nullif(p_value, 'false'); end if;
  elsif p_field.field_type = 'dropdown' and p_field.options <> '{}' then
    if p_value = any (p_field.options) then return p_value; end if;
  elsif length(p_value) <= 5000 then
    return p_value;
  end if;
  raise exception '"%" can''t be filled with this.', coalesce(p_field.label, p_field.field_type)
    using errcode = 'PT422', detail = 'invalid_value';
end $$;
