-- Keeps the moment at which a record reached a status, and forgets it when the record leaves it.
create or replace function app.stamp_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_status text := tg_argv[0];
  v_column text := tg_argv[1];
  v_moment timestamptz := to_jsonb(new) ->> v_column;
begin
  v_moment := case when new.status = v_status then coalesce(v_moment, now()) end;
  return jsonb_populate_record(new, jsonb_build_object(v_column, v_moment));
end $$;

-- A signature on a consent is one on paper, which an admin records. Who did, and when, is written beside
-- it. Everyone else who edits a consent leaves its signatures as they are.
create or replace function app.guard_signatures() returns trigger language plpgsql set search_path = '' as $$
declare
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
  v_before jsonb := case when tg_op = 'UPDATE' then old.signers else '[]' end;
  v_signers jsonb := '[]';
  v_signer jsonb;
  v_place int;
begin
  -- Signed where the caller is an admin, it would count where they are not.
  if tg_op = 'UPDATE' and new.company_id <> old.company_id then
    raise exception 'A consent stays with its company.' using errcode = '42501';
  end if;
  for v_signer in select * from jsonb_array_elements(new.signers) loop
    if v_signer ->> 'signed_at' is not null then
      select n - 1 into v_place from jsonb_array_elements(v_before) with ordinality as signer (value, n)
      where value -> 'name' = v_signer -> 'name' and value -> 'signed_at' = v_signer -> 'signed_at' limit 1;
      if found then
        v_signer := v_before -> v_place;
        -- Each counts once.
        v_before := v_before - v_place;
      elsif v_is_admin then
        v_signer := v_signer || jsonb_build_object(
          'signed_at', least((v_signer ->> 'signed_at')::timestamptz, now()), 'recorded_by', auth.uid(), 'recorded_at', now());
      else
        raise exception 'Only workspace admins can record a signature.' using errcode = '42501';
      end if;
    end if;
    v_signers := v_signers || jsonb_build_array(v_signer);
  end loop;
  if not v_is_admin and exists (select from jsonb_array_elements(v_before) where value ->> 'signed_at' is not null) then
    raise exception 'Only workspace admins can take a signature back.' using errcode = '42501';
  end if;
  new.signers := v_signers;
  return new;
end $$;
